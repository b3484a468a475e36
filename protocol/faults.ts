import {
  bool,
  enumeration,
  int64,
  list,
  optional,
  record,
  text,
  uint32,
  union,
  type ValueOf,
} from './wire/wire.ts'

export const NativeCoreFaultKind = enumeration('NativeCoreFaultKind', ['error', 'panic'])

export const NativeFaultFrame = record('NativeFaultFrame', { instructionAddress: text, imageIndex: uint32 })
export const NativeFaultImage = record('NativeFaultImage', {
  codeFile: text,
  codeId: optional(text),
  imageAddress: text,
  type: text,
})

/** What the core remembers of one fault: an error it returned, or a panic it caught. */
export const NativeFault = record('NativeFault', {
  /** 32 lower-case hexadecimal digits; messages of the core refer to the fault by it. */
  faultId: text,
  kind: NativeCoreFaultKind,
  file: text,
  line: uint32,
  target: text,
  operation: optional(text),
  timestampMs: int64,
  frames: list(NativeFaultFrame),
  images: list(NativeFaultImage),
  stackTruncated: bool,
  unmappedAddresses: list(text),
  reason: optional(text),
  errorCode: optional(int64),
  threadId: text,
  spans: list(text),
})
export type NativeFault = ValueOf<typeof NativeFault>

export const CommonErrorKind = union('CommonErrorKind', {
  coreNotInitialized: {},
  storage: { field0: text },
  sql: { field0: text },
  serde: { field0: text },
  network: { field0: text },
  internal: { field0: text },
  serviceInitialization: { service: text, reason: text },
})
export type CommonErrorKind = ValueOf<typeof CommonErrorKind>

/** Carried by the `common` variant of every error union, and the whole error of calls without a union. */
export const CoreFault = record('CoreFault', { kind: CommonErrorKind, fault: NativeFault })
export type CoreFault = ValueOf<typeof CoreFault>
