/** The address at which the window finds it. */
declare module '*.bin' {
  const address: string
  export default address
}
