import { world } from '../world.ts'
import { selectedText } from './context_menu.ts'
import { focusedElement } from './field_in_sight.ts'
import { isSecret } from './secret_text.ts'

/** As much of it as anybody asks about. */
const longestText = 20_000

world.answer('selectedText', () => {
  const field = focusedElement()
  return field instanceof HTMLElement && isSecret(field) ? '' : selectedText().slice(0, longestText)
})
