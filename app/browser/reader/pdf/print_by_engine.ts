import type { PrintedPage } from '../print_written.ts'

/** A whole document takes the engine a few seconds, however long it is. */
const longestOpeningMs = 20_000
const lookAgainMs = 100

/**
 * Has the engine's own viewer open the document on the page, which then prints that: with its text, each page in its own
 * size. Answers whether it can.
 */
export async function showByEngine(
  { run, lifetime }: PrintedPage,
  pieces: AsyncIterable<Uint8Array>,
): Promise<boolean> {
  for await (const piece of pieces) await run(addPiece, piece.toBase64())
  await run(showPieces, `(${speakToViewer})()`)
  for (const end = Date.now() + longestOpeningMs; Date.now() < end && !lifetime.aborted; ) {
    const state = await run(readState)
    if (state === 'success') return true
    if (state) break
    await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
  await run(clear)
  return false
}

/** These run in the unseen page. */
type Holder = { pieces?: Uint8Array<ArrayBuffer>[] }

function addPiece(piece: string): void {
  const holder = globalThis as Holder
  holder.pieces ??= []
  holder.pieces.push(Uint8Array.fromBase64(piece))
}

function showPieces(script: string): void {
  const { pieces } = globalThis as Holder
  const type = 'application/pdf'
  const src = URL.createObjectURL(new Blob(pieces, { type }))
  const viewer = Object.assign(document.createElement('embed'), { type, src })
  const speaker = Object.assign(document.createElement('script'), { textContent: script })
  document.body.append(viewer, speaker)
}

/** Only the page's own world reaches the viewer. */
function speakToViewer(): void {
  const viewer = document.embeds[0] as HTMLEmbedElement & { postMessage?(message: object): void }
  const asking = setInterval(() => viewer.postMessage?.({ type: 'initialize' }), 100)
  addEventListener('message', ({ data }) => {
    if (data.type !== 'documentLoaded') return
    clearInterval(asking)
    viewer.dataset.state = data.load_state
  })
  addEventListener('print', (event) => {
    if (!viewer.isConnected) return
    event.preventDefault()
    viewer.postMessage?.({ type: 'print' })
  })
}

function readState(): string | undefined {
  return document.embeds[0]?.dataset.state
}

function clear(): void {
  document.body.replaceChildren()
}
