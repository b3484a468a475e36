import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const sixPin: Texts['sixPin'] = {
  mismatchError: 'The PINs do not match. Enter them again.',
  backoffMessage: ({ message, seconds }: { message: Argument; seconds: Argument }) =>
    `${message} Please wait ${seconds} seconds before trying again.`,
}
