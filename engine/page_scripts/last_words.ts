import type { LastWordsNames } from '../../protocol/page_world.ts'

/** From the text that stands around this one: see `last_words.ts` of the engine. */
declare const vexlanLastWords: LastWordsNames & {
  readonly link: { leaveBy(post: (message: string) => void): void }
}

const { link, port: portName, secret } = vexlanLastWords

const take = ({ ports: [port] }: MessageEvent) => {
  const post = (message?: string) => port?.postMessage([secret, message])
  link.leaveBy(post)
  // Whoever listens for it does so by then, and comes first.
  addEventListener('pagehide', () => addEventListener('unload', () => post()))
}
addEventListener(portName, take as (event: Event) => void, { once: true })
