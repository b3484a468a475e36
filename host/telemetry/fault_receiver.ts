import { type FaultEvent, isEventId } from './fault_event.ts'
import type { SourcePlaces } from './source_places.ts'
import type { Receiver } from './waiting_reports.ts'

const client = 'vexlan/1.0'

/** Each event travels alone, in an envelope of three lines: whose, what kind, and the event. */
export function faultReceiver(address: URL, file: string, places: SourcePlaces): Receiver<FaultEvent> {
  const [, path = '', project] = /^(.*)\/([^/]+)\/?$/.exec(address.pathname) ?? []
  return {
    scope: 'FaultReporter',
    file,
    mostItems: 100,
    batchSize: 1,
    idOf: ({ event_id }) => event_id,
    timeOf: ({ timestamp }) => Date.parse(timestamp),
    isItem: isFaultEvent,
    async requestFor([stored]) {
      const event = JSON.stringify(await places.find(stored as FaultEvent))
      const { event_id } = stored as FaultEvent
      return {
        url: `${address.origin}${path}/api/${project}/envelope/`,
        headers: {
          'content-type': 'application/x-sentry-envelope',
          'x-sentry-auth': `Sentry sentry_version=7, sentry_client=${client}, sentry_key=${address.username}`,
        },
        body: [
          JSON.stringify({ event_id, sent_at: new Date().toISOString() }),
          JSON.stringify({ type: 'event', length: Buffer.byteLength(event) }),
          event,
        ].join('\n'),
      }
    },
  }
}

function isFaultEvent(value: unknown): value is FaultEvent {
  const { event_id, timestamp, exception } = (value ?? {}) as Partial<FaultEvent>
  return (
    isEventId(event_id) && !Number.isNaN(Date.parse(String(timestamp))) && Array.isArray(exception?.values)
  )
}
