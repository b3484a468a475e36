import type { NativeFault } from '../protocol/faults.ts'

/** What the core says of a failure, with nothing in it but the reason. */
export function testFault(reason?: string): NativeFault {
  return {
    faultId: '0'.repeat(32),
    kind: 'error',
    file: 'core',
    line: 1,
    target: 'core',
    timestampMs: 0,
    frames: [],
    images: [],
    stackTruncated: false,
    unmappedAddresses: [],
    reason,
    threadId: '1',
    spans: [],
  }
}
