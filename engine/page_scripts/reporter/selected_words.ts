import { wordsToFind } from '../../../protocol/words_to_find.ts'
import { world } from '../world.ts'
import { selectedText } from './context_menu.ts'
import { focusedElement } from './field_in_sight.ts'
import { isSecret } from './secret_text.ts'

world.answer('selectedWords', () => {
  const field = focusedElement()
  return field instanceof HTMLElement && isSecret(field) ? '' : wordsToFind(selectedText())
})
