import type { Texts } from '../../zh.ts'

export const syncPin: Texts['browser']['syncPin'] = {
  setupFirstTitle: 'Set a 6-digit PIN',
  setupFirstSubtitle: 'You will need this PIN to enable sync on other devices. Keep it safe.',
  setupConfirmTitle: 'Confirm sync PIN',
  setupConfirmSubtitle: 'Enter the same 6-digit PIN again.',
  mismatchError: 'The PINs do not match. Set it again.',
  unlockFirstTitle: 'Unlock your sync space',
  unlockFirstSubtitle: 'Enter your 6-digit end-to-end encryption PIN',
  forgotPin: 'Forgot your sync PIN?',
  forgotPinHelp:
    'Your sync PIN decrypts cloud data. It is separate from your account password and cannot be recovered by email.\n\nUse the 6-digit PIN you originally set. You can keep using local features while you look for it; existing data on this device is retained. Changing the sync PIN also requires the current PIN.',
}
