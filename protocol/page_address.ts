const pageSchemes = /^(https?|about|data|blob|file|javascript|filesystem|view-source):/i

/** Whether the engine shows the address itself; any other belongs to another program. */
export function isPageAddress(url: string): boolean {
  return pageSchemes.test(url)
}
