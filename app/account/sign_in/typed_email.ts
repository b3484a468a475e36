import { atom } from 'jotai'

/** Outlives the sign-in page: whoever has looked at the terms or at another server need not type it again. */
export const typedEmail = atom<string | undefined>(undefined)
