import type { Texts } from '../zh.ts'

export const dialog: Texts['dialog'] = {
  ok: 'OK',
  cancel: 'Cancel',
  confirm: 'Confirm',
  delete: 'Delete',
  loginRequiredTitle: 'Sign In Required',
  sessionExpiredLoginPrompt: 'Session expired. Sign in again?',
  later: 'Later',
  goLogin: 'Sign In',
}
