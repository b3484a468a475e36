/** What only the maker of a build can fill in. What has no value is not shown. */
export const maker = {
  /** Under which the site is registered with the authorities. */
  filingNumber: '',
  /** Address of the picture that leads into the chat group. */
  groupPictureUrl: '',
  /** The other group: where it can be joined, and its number. */
  groupLink: '',
  groupNumber: '',
}
