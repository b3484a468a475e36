import {
  bool,
  enumeration,
  float64,
  int64,
  optional,
  printedRecord,
  text,
  type ValueOf,
} from '../wire/wire.ts'
import { HttpHeaders, URLRequest, WebUri } from './url_request.ts'

export const SecurityOrigin = printedRecord('SecurityOrigin', { host: text, port: int64, protocol: text })
export type SecurityOrigin = ValueOf<typeof SecurityOrigin>

export const ResourceRequestDestination = enumeration('ResourceRequestDestination', [
  'EMBED',
  'IFRAME',
  'MAIN_FRAME',
  'OBJECT',
  'UNKNOWN',
])
export type ResourceRequestDestination = ValueOf<typeof ResourceRequestDestination>

export const FrameInfo = printedRecord('FrameInfo', {
  frameId: optional(int64),
  isMainFrame: bool,
  kind: optional(ResourceRequestDestination),
  name: optional(text),
  request: optional(URLRequest),
  securityOrigin: optional(SecurityOrigin),
})
export type FrameInfo = ValueOf<typeof FrameInfo>

export const NavigationType = enumeration('NavigationType', [
  'BACK_FORWARD',
  'FORM_RESUBMITTED',
  'FORM_SUBMITTED',
  'LINK_ACTIVATED',
  'OTHER',
  'RELOAD',
])
export type NavigationType = ValueOf<typeof NavigationType>

const navigationFields = {
  hasGesture: optional(bool),
  isForMainFrame: bool,
  isRedirect: optional(bool),
  navigationType: optional(NavigationType),
  request: URLRequest,
  shouldPerformDownload: optional(bool),
  /** Absent when no page has begun it but the person. */
  sourceFrame: optional(FrameInfo),
  targetFrame: optional(FrameInfo),
}

/** A navigation about to start: the window allows it, refuses it or has it downloaded. */
export const NavigationAction = printedRecord('NavigationAction', navigationFields)
export type NavigationAction = ValueOf<typeof NavigationAction>

export const NavigationActionPolicy = enumeration('NavigationActionPolicy', ['CANCEL', 'ALLOW', 'DOWNLOAD'])
export type NavigationActionPolicy = ValueOf<typeof NavigationActionPolicy>

export const WindowFeatures = printedRecord('WindowFeatures', {
  allowsResizing: optional(bool),
  height: optional(float64),
  menuBarVisibility: optional(bool),
  statusBarVisibility: optional(bool),
  toolbarsVisibility: optional(bool),
  width: optional(float64),
  x: optional(float64),
  y: optional(float64),
})
export type WindowFeatures = ValueOf<typeof WindowFeatures>

/** A page asks for a window; the view made with this `windowId` gets it, opener and all. */
export const CreateWindowAction = printedRecord('CreateWindowAction', {
  ...navigationFields,
  isDialog: optional(bool),
  windowFeatures: optional(WindowFeatures),
  windowId: int64,
})
export type CreateWindowAction = ValueOf<typeof CreateWindowAction>

export const URLResponse = printedRecord('URLResponse', {
  /** -1 when the server does not say. */
  expectedContentLength: int64,
  headers: optional(HttpHeaders),
  mimeType: optional(text),
  statusCode: optional(int64),
  suggestedFilename: optional(text),
  textEncodingName: optional(text),
  url: optional(WebUri),
})
export type URLResponse = ValueOf<typeof URLResponse>

/** The answer of a server to a navigation, before any of it is shown. */
export const NavigationResponse = printedRecord('NavigationResponse', {
  canShowMIMEType: bool,
  isForMainFrame: bool,
  response: optional(URLResponse),
})
export type NavigationResponse = ValueOf<typeof NavigationResponse>

export const NavigationResponsePolicy = enumeration('NavigationResponsePolicy', [
  'CANCEL',
  'ALLOW',
  'DOWNLOAD',
])
export type NavigationResponsePolicy = ValueOf<typeof NavigationResponsePolicy>
