import { world } from '../world.ts'

/** As if the page had offered the file: the engine asks for it with the page's sign-ins, and learns its name. */
world.answer('saveLink', (url) => {
  // In XML, what is only called so is no link.
  const link = document.createElementNS('http://www.w3.org/1999/xhtml', 'a') as HTMLAnchorElement
  link.href = url as string
  link.download = ''
  link.click()
})
