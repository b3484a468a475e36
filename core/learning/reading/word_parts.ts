import { buffer } from 'node:stream/consumers'
import { fromBufferPromise } from 'yauzl'

const mostBytes = 20_000_000

/** Texts within a Word document, by their place in it. One that is missing or too large is empty. */
export async function partsOfWord(document: Buffer, places: readonly string[]): Promise<readonly string[]> {
  const found = new Map<string, string>()
  const zip = await fromBufferPromise(document)
  for await (const entry of zip.eachEntry())
    if (places.includes(entry.fileName) && entry.uncompressedSize <= mostBytes)
      found.set(entry.fileName, (await buffer(await zip.openReadStreamPromise(entry))).toString())
  return places.map((place) => found.get(place) ?? '')
}
