/*
 * Describes the messages exchanged when a page opens an alert, confirm or prompt dialog, with one
 * request record and one response record for each kind. The requests share a field set, and each
 * response carries an action from its own enumeration. The constants exist at run time, and the
 * types of the same name are derived from them.
 */
import { bool, enumeration, optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'
import { WebUri } from './url_request.ts'

/**
 * Spread or passed into all three requests, so a field added here appears in each. Every field may
 * be undefined, even the message.
 */
const request = { isMainFrame: optional(bool), message: optional(text), url: optional(WebUri) }

export const JsAlertRequest = printedRecord('JsAlertRequest', request)
export type JsAlertRequest = ValueOf<typeof JsAlertRequest>
export const JsConfirmRequest = printedRecord('JsConfirmRequest', request)
export type JsConfirmRequest = ValueOf<typeof JsConfirmRequest>
export const JsPromptRequest = printedRecord('JsPromptRequest', { defaultValue: optional(text), ...request })
export type JsPromptRequest = ValueOf<typeof JsPromptRequest>

export const JsAlertResponseAction = enumeration('JsAlertResponseAction', ['CONFIRM'])
export const JsConfirmResponseAction = enumeration('JsConfirmResponseAction', ['CONFIRM', 'CANCEL'])
export const JsPromptResponseAction = enumeration('JsPromptResponseAction', ['CONFIRM', 'CANCEL'])

/** The window shows every dialog itself, so an answer is what was chosen and nothing about the dialog's look. */
export const JsAlertResponse = printedRecord('JsAlertResponse', { action: JsAlertResponseAction })
export type JsAlertResponse = ValueOf<typeof JsAlertResponse>
export const JsConfirmResponse = printedRecord('JsConfirmResponse', { action: JsConfirmResponseAction })
export type JsConfirmResponse = ValueOf<typeof JsConfirmResponse>
export const JsPromptResponse = printedRecord('JsPromptResponse', {
  action: JsPromptResponseAction,
  /** The text entered; absent when the person cancelled. */
  value: optional(text),
})
export type JsPromptResponse = ValueOf<typeof JsPromptResponse>
