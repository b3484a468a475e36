import { NetworkError } from './faults.ts'

/** The whole body, unless it never ends. */
export async function readAnswer(
  { body }: Response,
  longestBytes: number,
  hear?: (bytes: number) => void,
): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  let length = 0
  for await (const chunk of body ?? []) {
    hear?.(chunk.length)
    length += chunk.length
    if (length > longestBytes) throw new NetworkError('an endless answer')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** For whatever `fetch` fails with: its cause says more than its message. */
export function failAsNetwork(error: Error): never {
  const { cause } = error as { cause?: { message?: string } }
  throw new NetworkError(cause?.message || error.message)
}
