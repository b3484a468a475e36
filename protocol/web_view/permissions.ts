/*
 * Describes a page's requests for protected features and the answers to them. A request names an
 * origin, sometimes a frame, and a list of resources; the response holds one decision and a list
 * of its own. Location has just an answer record here, with a boolean in place of the three-way
 * decision and the origin as text.
 */
import { bool, enumeration, list, optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'
import { FrameInfo } from './navigation.ts'
import { WebUri } from './url_request.ts'

export const PermissionResourceType = enumeration('PermissionResourceType', [
  'AUTOPLAY',
  'CAMERA',
  'CAMERA_AND_MICROPHONE',
  'CLIPBOARD_READ',
  'DEVICE_ORIENTATION_AND_MOTION',
  'FILE_READ_WRITE',
  'GEOLOCATION',
  'LOCAL_FONTS',
  'MICROPHONE',
  'MIDI_SYSEX',
  'MULTIPLE_AUTOMATIC_DOWNLOADS',
  'NOTIFICATIONS',
  'OTHER_SENSORS',
  'PROTECTED_MEDIA_ID',
  'UNKNOWN',
  'WINDOW_MANAGEMENT',
])
export type PermissionResourceType = ValueOf<typeof PermissionResourceType>

export const PermissionRequest = printedRecord('PermissionRequest', {
  frame: optional(FrameInfo),
  origin: WebUri,
  resources: list(PermissionResourceType),
})
export type PermissionRequest = ValueOf<typeof PermissionRequest>

export const PermissionDecision = enumeration('PermissionDecision', ['DENY', 'GRANT', 'PROMPT'])
export type PermissionDecision = ValueOf<typeof PermissionDecision>

/**
 * One `action` stands beside the whole list: with CAMERA and MICROPHONE in `resources`, a single
 * record cannot grant the one and deny the other.
 */
export const PermissionResponse = printedRecord('PermissionResponse', {
  action: PermissionDecision,
  resources: list(PermissionResourceType),
})
export type PermissionResponse = ValueOf<typeof PermissionResponse>

/** The device's location is asked for apart from the other permissions, by origin alone. */
export const GeolocationPermissionShowPromptResponse = printedRecord(
  'GeolocationPermissionShowPromptResponse',
  { allow: bool, origin: text, retain: bool },
)
export type GeolocationPermissionShowPromptResponse = ValueOf<typeof GeolocationPermissionShowPromptResponse>
