import { atom } from 'jotai'

/** In a wide window, beside the page. */
export const isSideBarOpenProvider = atom(false)
