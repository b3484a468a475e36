/** An entry that an extension adds to the browser's menus. */
export interface ExtensionMenuItem {
  readonly id: string
  readonly title: string
  readonly type: 'normal' | 'checkbox' | 'radio' | 'separator'
  /** Where it belongs: `page`, `link`, `action` and so on, as `chrome.contextMenus` names them. */
  readonly contexts: readonly string[]
  readonly parentId?: string
  readonly isChecked: boolean
  readonly isEnabled: boolean
  readonly isVisible: boolean
  /** Patterns for the address of the page, and for that of the link or picture. Empty: all. */
  readonly documentUrlPatterns: readonly string[]
  readonly targetUrlPatterns: readonly string[]
}

/** By extension, in the order in which they were added. */
export type ExtensionMenus = Readonly<Record<string, readonly ExtensionMenuItem[]>>
