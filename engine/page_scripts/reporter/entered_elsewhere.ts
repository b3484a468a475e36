import { world } from '../world.ts'
import { originals } from './changed_fields.ts'
import { allFields, isTextField, kindOf } from './form_fields.ts'
import { noteSetForPerson } from './form_text.ts'
import { noteTyped } from './kept_state.ts'
import { noteFieldSent } from './sent_fields.ts'

/**
 * What the person has sent may stand here to be gone on with, as a mail that has moved to a window of its own, or a form in
 * which something is missing. Only texts: a choice that is made once more may lead on by itself.
 */
world.answer('noteSentHere', (sent) => {
  const names = new Set(sent as readonly string[])
  const standsHere = (field: HTMLElement) =>
    isTextField(field) && kindOf(field) === 'text' && names.has(field.name) && field.value !== ''
  const fields = allFields().filter((field) => standsHere(field) && !originals.has(field))
  for (const field of fields) noteFieldSent(field)
  noteSetForPerson(fields.map((field) => [field, '']))
  if (fields.length > 0) noteTyped()
})
