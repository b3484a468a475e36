import type { PageReports } from './page_reports.ts'

/**
 * How long the things may be that a page tells, in letters. No page that means well comes near them. They are kept in
 * the page, and again where its words arrive: a page can take over its own process.
 */
export const longest = {
  title: 500,
  /** The engine itself goes to no longer one. */
  address: 2 ** 21,
  /** In a tab's history, and with it in everything that is stored. */
  storedAddress: 2 ** 15,
  /** In entries: more steps back than anybody takes. The engine itself keeps fifty. */
  tabHistory: 100,
  /** All longer ones that a page has made and the engine still knows. */
  unlistedAddresses: 2 ** 23,
  /** Small icons are often written into their address. */
  iconAddress: 2 ** 18,
  /** The name or id of an element, or of a file to be saved. */
  name: 500,
  /** A description and the like. */
  text: 5000,
  /** In entries: the icons of a page, the places to which it is scrolled. */
  list: 100,
  /** The message of a dialog, or what it offers to enter. */
  dialogText: 10_000,
  /** All that was entered into one document and not sent. */
  formText: 500_000,
  /** All that is sent for one press of "Translate": a clock, or a page that means harm, would cost money without end. */
  translated: 200_000,
  /** What a site keeps for one tab, as JSON. The engine lets it have five million letters. */
  session: 8_000_000,
  /** A page that has answered to a form. */
  keptAnswer: 1_000_000,
  /** In bytes: what is kept of all documents of a page, so that it can come back as it was. */
  pageState: 2_000_000,
}

/** Never half a letter: those made of two units would be unreadable. */
export function cutText(text: string, length: number): string {
  return text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, '') : text
}

type Cuts = { readonly [N in keyof PageReports]?: (value: PageReports[N]) => PageReports[N] | undefined }

const cuts: Cuts = {
  title: (title) => cutText(title, longest.title),
  // Half an address leads somewhere else.
  icon: (url) => (url.length > longest.iconAddress ? undefined : url),
  session: (session) => ((session.items ?? '').length > longest.session ? {} : session),
  openedLink: (url) => (url.length > longest.address ? undefined : url),
  externalLink: (link) => (link.url.length > longest.address ? undefined : link),
  contextMenu: ({ place: { type, extra, selected, picture = '' }, ...menu }) =>
    Math.max((extra ?? '').length, picture.length) > longest.address
      ? undefined
      : {
          ...menu,
          place: {
            type,
            extra,
            ...(selected && { selected: cutText(selected, longest.formText) }),
            ...(picture && { picture }),
          },
        },
  navigating: ({ url, hasGesture, downloadName }) => ({
    url: cutText(url, longest.address),
    hasGesture,
    downloadName: downloadName && cutText(downloadName, longest.name),
  }),
}

/** Nothing when too little would be left of the report. */
export function cutReport<N extends keyof PageReports>(
  name: N,
  value: PageReports[N],
): typeof value | undefined {
  return Object.hasOwn(cuts, name) ? cuts[name]?.(value) : value
}
