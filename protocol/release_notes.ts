import { bytes, channelMethods, int32, optional, record, text, type ValueOf } from './wire/wire.ts'

const method = channelMethods('net.vexlan.browser/release_notes')

export const ReleaseNotesAnswer = record('ReleaseNotesAnswer', {
  status: int32,
  etag: optional(text),
  lastModified: optional(text),
  body: bytes,
})
export type ReleaseNotesAnswer = ValueOf<typeof ReleaseNotesAnswer>

/** The list of releases on the public site. */
export const remoteReleaseNotes = {
  /** With what the site said about the copy that is here already, it answers 304 when nothing has changed. */
  get: method('get', {
    takes: record('KnownReleaseNotes', { etag: optional(text), lastModified: optional(text) }),
    gives: ReleaseNotesAnswer,
  }),
}
