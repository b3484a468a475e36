import { holdsSecrets } from '../agent/secret_fields.ts'
import { world } from '../world.ts'
import { formOf, originals } from './changed_fields.ts'
import { allFields, isTextField, kindOf } from './form_fields.ts'
import { noteSetForPerson } from './form_text.ts'
import { noteTyped } from './kept_state.ts'
import { noteFieldAnswered, noteFieldSent } from './sent_fields.ts'

/**
 * What the person has sent may stand here to be gone on with, as a mail that has moved to a window of its own, or a form in
 * which something is missing. Where a text does, so do the ticks and choices beside it.
 * Answers whether the page shows a card or a password again, as after a refused payment: nobody may keep that.
 */
world.answer('noteSentHere', (sent) => {
  const names = new Set(sent as readonly string[])
  const fields = allFields().filter((field) => !originals.has(field))
  const texts = fields.filter(
    (field) => isTextField(field) && kindOf(field) === 'text' && names.has(field.name) && field.value !== '',
  )
  const forms = new Set(texts.map(formOf))
  forms.delete(null)
  const isChoice = (field: HTMLElement) => ['tick', 'choice'].includes(kindOf(field) ?? '')
  const choices = fields.filter((field) => isChoice(field) && forms.has(formOf(field)))
  for (const field of choices) noteFieldAnswered(field)
  const standing = [...texts, ...choices]
  for (const field of standing) noteFieldSent(field)
  noteSetForPerson(standing.map((field) => [field, '']))
  if (standing.length > 0) noteTyped()
  return holdsSecrets({ isShown: false })
})
