/** In the profile's folder `support`. */
export const servicesFileName = 'services.json'

/**
 * Where outside services are, for those that a person has named in `services.json`. An empty address means that there
 * is none; one that is missing, that this computer stands in.
 */
export interface ServiceAddresses {
  /** The legal pages, downloads and release notes. */
  readonly site?: string | undefined
  readonly feedback?: string | undefined
  /** Where people share userscripts. */
  readonly userscripts?: string | undefined
  /** In the place of the Chrome Web Store: its pages and its packages. Empty: no store at all. */
  readonly extensionStore?: string | undefined
}

/** The site on this computer. The engine leads this name to its port, which is another one after each start. */
export const ownSiteHost = 'site.vexlan.localhost'
