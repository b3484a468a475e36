import { atom } from 'jotai'

/** Whether the window in front is a private one. Menus, dialogs and sheets over it have its colours; pages have their own. */
export const hasPrivateLookProvider = atom(false)
