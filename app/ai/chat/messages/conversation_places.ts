/** Where somebody was in a chat. */
interface ConversationPlace {
  /** The run whose question is held below the header. */
  readonly heldRunId: string | undefined
  /** The first row in sight, and how far below the top it begins. */
  readonly rowKey: string | undefined
  readonly offset: number
}

const places = new Map<string, ConversationPlace>()

/** For as long as the window is open. */
export const conversationPlaces = {
  of: (threadId: string) => places.get(threadId),

  remember(threadId: string, scroller: HTMLElement, heldRunId: string | undefined): void {
    const { top } = scroller.getBoundingClientRect()
    const rows = [...scroller.querySelectorAll<HTMLElement>('[data-row]')]
    const row = rows.find((each) => each.getBoundingClientRect().bottom > top)
    places.set(threadId, {
      heldRunId,
      rowKey: row?.dataset.row,
      offset: row ? row.getBoundingClientRect().top - top : 0,
    })
  },
}
