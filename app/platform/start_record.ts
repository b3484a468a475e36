import { type StartRecord, startRecordId } from '../../protocol/start_record.ts'

/** What the host put into the first document. */
export const startRecord: StartRecord = JSON.parse(
  globalThis.document?.getElementById(startRecordId)?.textContent ?? '{}',
)
