/*
 * Describes the question raised when a server's certificate is refused, and the answer to it. The
 * records nest: a challenge holds a protection space, which may hold the certificate and the
 * error, and the certificate may hold the names of its issuer and its subject. Code that wants the
 * certificate's bytes therefore has to check first for the certificate and then for the bytes. The
 * answer is a single action, to cancel or to proceed.
 */
import {
  bool,
  bytes,
  dateTime,
  enumeration,
  int64,
  optional,
  printedRecord,
  text,
  type ValueOf,
} from '../wire/wire.ts'

export const SslCertificateDName = printedRecord('SslCertificateDName', {
  /** Common name. */
  CName: text,
  /** The whole name in one line. */
  DName: text,
  /** Organisation. */
  OName: text,
  /** Organisational unit. */
  UName: text,
})
export type SslCertificateDName = ValueOf<typeof SslCertificateDName>

/**
 * Every field may be missing, so an absent `validNotAfterDate` says nothing about whether the
 * certificate has expired.
 */
export const SslCertificate = printedRecord('SslCertificate', {
  issuedBy: optional(SslCertificateDName),
  issuedTo: optional(SslCertificateDName),
  validNotAfterDate: optional(dateTime),
  validNotBeforeDate: optional(dateTime),
  /** The certificate itself (DER): what a person accepts is exactly these bytes. */
  x509Certificate: optional(bytes),
})
export type SslCertificate = ValueOf<typeof SslCertificate>

export const SslErrorType = enumeration('SslErrorType', [
  'COMMON_NAME_IS_INCORRECT',
  'DATE_INVALID',
  'DENY',
  'EXPIRED',
  'FATAL_TRUST_FAILURE',
  'IDMISMATCH',
  'INVALID',
  'NOT_YET_VALID',
  'OTHER_ERROR',
  'RECOVERABLE_TRUST_FAILURE',
  'REVOKED',
  'UNSPECIFIED',
  'UNTRUSTED',
])
export type SslErrorType = ValueOf<typeof SslErrorType>

/**
 * An error without a `code` is possible and is not the same as one whose code is UNSPECIFIED.
 */
export const SslError = printedRecord('SslError', { code: optional(SslErrorType), message: optional(text) })
export type SslError = ValueOf<typeof SslError>

/**
 * The strings are the names of the Foundation constants and are the values themselves, so renaming
 * one changes the message and not just a label.
 */
export const URLProtectionSpaceAuthenticationMethod = enumeration('URLProtectionSpaceAuthenticationMethod', [
  'NSURLAuthenticationMethodClientCertificate',
  'NSURLAuthenticationMethodDefault',
  'NSURLAuthenticationMethodHTMLForm',
  'NSURLAuthenticationMethodHTTPBasic',
  'NSURLAuthenticationMethodHTTPDigest',
  'NSURLAuthenticationMethodNegotiate',
  'NSURLAuthenticationMethodNTLM',
  'NSURLAuthenticationMethodServerTrust',
])
export type URLProtectionSpaceAuthenticationMethod = ValueOf<typeof URLProtectionSpaceAuthenticationMethod>

export const URLProtectionSpaceProxyType = enumeration('URLProtectionSpaceProxyType', [
  'NSURLProtectionSpaceFTPProxy',
  'NSURLProtectionSpaceHTTPSProxy',
  'NSURLProtectionSpaceHTTPProxy',
  'NSURLProtectionSpaceSOCKSProxy',
])
export type URLProtectionSpaceProxyType = ValueOf<typeof URLProtectionSpaceProxyType>

/**
 * `host` is the one required field, so a `port` of undefined needs handling. The certificate and
 * the error are independent: either can be present without the other.
 */
export const URLProtectionSpace = printedRecord('URLProtectionSpace', {
  authenticationMethod: optional(URLProtectionSpaceAuthenticationMethod),
  host: text,
  port: optional(int64),
  protocol: optional(text),
  proxyType: optional(URLProtectionSpaceProxyType),
  realm: optional(text),
  receivesCredentialSecurely: optional(bool),
  sslCertificate: optional(SslCertificate),
  sslError: optional(SslError),
})
export type URLProtectionSpace = ValueOf<typeof URLProtectionSpace>

/** Asks whether to go on to a server whose certificate the engine refuses. */
export const ServerTrustChallenge = printedRecord('ServerTrustChallenge', {
  /** What a page loads besides itself is worth no question: only what was accepted before counts for it. */
  isForMainFrame: bool,
  protectionSpace: URLProtectionSpace,
})
export type ServerTrustChallenge = ValueOf<typeof ServerTrustChallenge>

export const ServerTrustAuthResponseAction = enumeration('ServerTrustAuthResponseAction', [
  'CANCEL',
  'PROCEED',
])
/**
 * Names neither host nor certificate, so whoever needs to know what was decided on must keep the
 * challenge.
 */
export const ServerTrustAuthResponse = printedRecord('ServerTrustAuthResponse', {
  action: ServerTrustAuthResponseAction,
})
export type ServerTrustAuthResponse = ValueOf<typeof ServerTrustAuthResponse>
