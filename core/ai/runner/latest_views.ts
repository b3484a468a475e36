import type { LanguageModelV4Message, LanguageModelV4TextPart } from '@ai-sdk/provider'
import type { CalledTool } from './call_tool.ts'

type Result = CalledTool['part']

/** Of each page the model reads only the newest view: the older ones cost much, and lead it astray. */
export class LatestViews {
  readonly #forget = new Map<string, () => void>()

  /** The messages by which the model hears of these results. */
  take(called: readonly CalledTool[]): LanguageModelV4Message[] {
    const pictures = called.flatMap((each) => this.#show(each) ?? [])
    return [{ role: 'tool', content: called.map(({ part }) => part) }, ...pictures]
  }

  #show({ part, view }: CalledTool): LanguageModelV4Message | undefined {
    if (!view || part.output.type !== 'text') return undefined
    const { tabId, text, picture } = view
    const key = picture ? `picture of ${tabId}` : tabId
    this.#forget.get(key)?.()
    const told = part.output.value
    const say = (now: string) => {
      part.output = {
        type: 'text',
        value: [told, now].filter(Boolean).join('\n\n'),
      } satisfies Result['output']
    }
    say(text)
    const label: LanguageModelV4TextPart = { type: 'text', text: `The picture of tab ${tabId}:` }
    // Few providers take a picture as the result of a tool.
    const shown: LanguageModelV4Message | undefined = picture && {
      role: 'user',
      content: [
        label,
        { type: 'file', mediaType: picture.mediaType, data: { type: 'data', data: picture.data } },
      ],
    }
    this.#forget.set(key, () => {
      say('(What the page showed then is no longer here.)')
      label.text = `A picture of tab ${tabId} was here.`
      if (shown?.role === 'user') shown.content.splice(1)
    })
    return shown
  }
}
