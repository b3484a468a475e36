import type { Page } from 'puppeteer-core'

/** Where the files lie that the person has chosen in an element of the window. One that a script has made lies nowhere. */
export async function chosenFiles(window: Page, elementId: string): Promise<string[]> {
  const session = await window.createCDPSession()
  try {
    const files = `document.getElementById(${JSON.stringify(elementId)})?.files`
    const { result } = await session.send('Runtime.evaluate', { expression: `${files}?.length ?? 0` })
    const paths: string[] = []
    for (let index = 0; index < Number(result.value); index++) {
      const { result: file } = await session.send('Runtime.evaluate', { expression: `${files}[${index}]` })
      const { path } = await session.send('DOM.getFileInfo', { objectId: file.objectId ?? '' })
      if (path) paths.push(path)
    }
    return paths
  } finally {
    await session.detach()
  }
}
