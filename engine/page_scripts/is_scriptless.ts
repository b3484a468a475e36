/** Whether the page may run no scripts of its own. Our listeners are called there, yet no timer or other task of ours. */
export function isScriptless(): boolean {
  return matchMedia('(scripting: none)').matches
}
