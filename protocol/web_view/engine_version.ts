import { optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'

export const EngineVersionInfo = printedRecord('EngineVersionInfo', {
  summary: optional(text),
  chromiumVersion: optional(text),
  revision: optional(text),
  javaScriptVersion: optional(text),
  architecture: optional(text),
})
export type EngineVersionInfo = ValueOf<typeof EngineVersionInfo>
