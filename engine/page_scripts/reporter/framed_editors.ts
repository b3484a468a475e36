import { world } from '../world.ts'

/** The link of our scripts in the frame around. All frames of a site share our world. */
export type Surroundings = Window & {
  readonly vexlanLink?: { answer(name: string, value: unknown): Promise<unknown> }
}

/**
 * Many editors have a document of their own, which the page has written itself: it has no address to know it by after a
 * restart. The page around keeps its text, as that of a field.
 */
export function editorIn(frame: HTMLIFrameElement): HTMLElement | undefined {
  const written = frame.contentDocument
  if (!written || !isWrittenByPage(written, document)) return undefined
  const editor = written.body?.isContentEditable
    ? written.body
    : written.querySelector<HTMLElement>('[contenteditable]')
  return editor?.isContentEditable ? editor : undefined
}

function isWrittenByPage({ URL: url }: Document, around: Document): boolean {
  return url.startsWith('about:') || withoutPassage(url) === withoutPassage(around.URL)
}

const withoutPassage = (url: string) => url.replace(/#.*/s, '')

/** Answers whether the page around keeps what is written here. */
export function tellPageAround(event: Event): boolean {
  const { frameElement } = window
  const [target] = event.composedPath()
  const isEditor = target instanceof HTMLElement && target.isContentEditable
  if (!isEditor || !frameElement || !isWrittenByPage(document, frameElement.ownerDocument)) return false
  const around = parent as Surroundings
  if (!Object.hasOwn(around, 'vexlanLink')) return false
  void around.vexlanLink?.answer('writtenInFrame', {
    frame: frameElement,
    isDone: event.type === 'input',
  })
  return true
}

export function onWrittenInFrame(react: (frame: HTMLElement, isDone: boolean) => void): void {
  world.answer('writtenInFrame', (written) => {
    const { frame, isDone } = written as { readonly frame: HTMLElement; readonly isDone: boolean }
    react(frame, isDone)
  })
}
