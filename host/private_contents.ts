import { open } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { newPrivatePath, type PrivateContent } from '../protocol/private_content.ts'

/** Gives the window bytes and files that are no messages: under a path of its own origin that nobody else knows. */
export class PrivateContents {
  readonly #contents = new Map<string, PrivateContent>()

  /** Answers the path, which the window can fetch or show as a picture. */
  offer(content: PrivateContent): string {
    const path = newPrivatePath()
    this.offerAt(path, content)
    return path
  }

  offerAt(path: string, content: PrivateContent): void {
    this.#contents.set(path, content)
  }

  fileAt(path: string): string | undefined {
    const content = this.#contents.get(path)
    return content === undefined || content instanceof Uint8Array ? undefined : content.file
  }

  /** For a new document of the window: what the one before has not fetched, nobody will. */
  forgetAll(): void {
    this.#contents.clear()
  }

  async send({ pathname, searchParams }: URL, response: ServerResponse): Promise<void> {
    const content = this.#contents.get(pathname)
    if (content === undefined) throw new Error('nothing is offered there')
    if (!(content instanceof Uint8Array)) return sendFile(content.file, searchParams, response)
    this.#contents.delete(pathname)
    response.writeHead(200, { ...headers, 'content-length': content.length }).end(content)
  }
}

/** Without a type of its own, nothing that strangers have made can run as a part of the window. */
const headers = {
  'content-type': 'application/octet-stream',
  'x-content-type-options': 'nosniff',
  'cache-control': 'no-store',
}

async function sendFile(path: string, part: URLSearchParams, response: ServerResponse): Promise<void> {
  await using file = await open(path)
  const { size } = await file.stat()
  const to = Math.min(Number(part.get('to') ?? size), size)
  const from = Math.min(Number(part.get('from') ?? 0), to)
  response.writeHead(200, { ...headers, 'content-length': to - from })
  if (from === to) response.end()
  else await pipeline(file.createReadStream({ start: from, end: to - 1, autoClose: false }), response)
}
