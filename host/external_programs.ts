import { spawn } from 'node:child_process'
import { externalPrograms, resolveAddress } from '../protocol/external_programs.ts'
import type { Channels } from './channels.ts'

export function serveExternalPrograms(channels: Channels): void {
  channels.serve(externalPrograms.open, openExternalProgram)
}

/** Each system's own opener, which finds the program. None of them goes through a shell. */
const openers: Partial<Record<NodeJS.Platform, readonly [command: string, ...details: string[]]>> = {
  darwin: ['/usr/bin/open'],
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
}

/** Some openers end with the program that they have opened. */
const openedAfterMs = 5000

export function openExternalProgram(url: string): Promise<boolean> {
  if (resolveAddress(url).kind !== 'program') return Promise.resolve(false)
  const [command, ...details] = openers[process.platform] ?? ['xdg-open']
  return new Promise((resolve) => {
    const opener = spawn(command, [...details, encodeAddress(url)], { detached: true, stdio: 'ignore' })
    const timer = setTimeout(() => resolve(true), openedAfterMs)
    const end = (isOpened: boolean) => {
      clearTimeout(timer)
      resolve(isOpened)
    }
    opener.once('error', () => end(false))
    opener.once('exit', (code) => end(code === 0))
    // The program stays when the browser ends.
    opener.unref()
  })
}

/** Programs split and unquote what they are given: only what may stand in an address reaches them as it is. */
function encodeAddress(url: string): string {
  return url.replace(/[^\w.~:/?#[\]@!$&'()*+,;=%-]+/g, (text) => encodeURIComponent(text.toWellFormed()))
}
