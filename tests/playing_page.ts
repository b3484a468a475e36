import type { ServerResponse } from 'node:http'
import type { Page } from 'puppeteer-core'

/** A page with a field and a video: who reloads, freezes or empties it by accident is found out. */
export function playingPage() {
  const page = {
    loads: 0,
    answer: (_: unknown, response: ServerResponse) => {
      page.loads++
      response.writeHead(200, { 'content-type': 'text/html' })
      response.end(`<title>Playing</title><input><video muted></video><script>
        const drawing = document.createElement('canvas').getContext('2d')
        const video = document.querySelector('video')
        video.srcObject = drawing.canvas.captureStream(25)
        setInterval(() => {
          drawing.fillStyle = drawing.fillStyle === '#000000' ? '#ffffff' : '#000000'
          drawing.fillRect(0, 0, 99, 99)
        }, 20)
        video.play()
      </script>`)
    },
  }
  return page
}

export async function playsOn(page: Page): Promise<void> {
  const before = await page.$eval('video', (video) => video.currentTime)
  await page.waitForFunction(
    (since) => (document.querySelector('video')?.currentTime ?? 0) > since,
    {},
    before,
  )
}
