import { atom } from 'jotai'

/** Whether the panel lies over the window. Off after every start. */
export const performancePanelProvider = atom(false)
