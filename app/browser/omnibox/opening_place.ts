/** Where a person wants to have what they open: in the tab in front, in a new one, or in one that stays behind it. */
export type OpeningPlace = 'here' | 'newTab' | 'behind'

interface Press {
  readonly button?: number
  readonly altKey: boolean
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly shiftKey: boolean
}

/** The same keys as for the links of a page, and Alt for a key that has no middle button. */
export function placeOfPress({ button, altKey, ctrlKey, metaKey, shiftKey }: Press): OpeningPlace {
  if (altKey) return shiftKey ? 'behind' : 'newTab'
  if (button === 1 || ctrlKey || metaKey) return shiftKey ? 'newTab' : 'behind'
  return shiftKey ? 'newTab' : 'here'
}
