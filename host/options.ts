import { existsSync, readFileSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import { pathToFileURL } from 'node:url'
import { parseArgs } from 'node:util'
import {
  type InAppViewReport,
  type InAppViewRequest,
  parseInAppViewRequest,
} from '../protocol/in_app_view.ts'
import { StartError } from './start_error.ts'

export interface Options {
  readonly profile?: string
  readonly size?: { readonly width: number; readonly height: number }
  readonly headless: boolean
  /** Without the engine's title bar. By default wherever a person sees the window and that has been tried. */
  readonly hasOwnFrame?: boolean
  readonly screenshot?: string
  readonly debugPort?: number
  readonly urls: readonly string[]
  /** A page for the program that starts this one, over the workspace. */
  readonly inAppView?: InAppViewRequest
  readonly tellOfInAppView?: (report: InAppViewReport) => void
  /**
   * No first run and no guides, for tests and measurements of everything else. What starts those says it for all of
   * them, in the environment.
   */
  readonly skipsIntroductions?: boolean
  /** None runs until the next start. */
  readonly withoutExtensions?: boolean
}

const usage = `npm start [-- options] [URL …]

  --profile DIR       where to keep everything (default: the system's place for application data)
  --size 430x930      size of the window
  --headless          no window on the screen
  --screenshot FILE   write a picture of the window once it has settled, then quit
  --custom-tab FILE   show one page for another program, as the JSON in the file says, and print what happens to it
  --debug-port N      open the engine's developer port on this machine`

class UsageError extends StartError {
  constructor(message: string) {
    super(`${message}\n\n${usage}`)
  }
}

export function readOptions(args: readonly string[]): Options {
  const { values, positionals } = parse(args)
  return {
    ...(values.profile !== undefined && { profile: values.profile }),
    ...(values.size !== undefined && { size: readSize(values.size) }),
    headless: values.headless ?? false,
    ...(values.screenshot !== undefined && { screenshot: values.screenshot }),
    ...(values['debug-port'] !== undefined && { debugPort: readPort(values['debug-port']) }),
    ...(values['custom-tab'] !== undefined && { inAppView: readInAppView(values['custom-tab']) }),
    urls: positionals.map(addressOf),
  }
}

/** File managers give the path of a file. Taken for words, it would go to a search engine. */
function addressOf(given: string): string {
  return isAbsolute(given) || existsSync(given) ? pathToFileURL(given).href : given
}

function parse(args: readonly string[]) {
  try {
    return parseArgs({
      args: [...args],
      allowPositionals: true,
      options: {
        profile: { type: 'string' },
        size: { type: 'string' },
        headless: { type: 'boolean' },
        screenshot: { type: 'string' },
        'debug-port': { type: 'string' },
        'custom-tab': { type: 'string' },
      },
    })
  } catch (error) {
    throw new UsageError((error as Error).message)
  }
}

function readSize(text: string) {
  const [, width, height] = /^(\d{2,5})x(\d{2,5})$/.exec(text) ?? []
  if (!width || !height) throw new UsageError(`--size takes a width and a height, as in 430x930, not ${text}`)
  return { width: Number(width), height: Number(height) }
}

function readInAppView(path: string): InAppViewRequest {
  try {
    return parseInAppViewRequest(JSON.parse(readFileSync(path, 'utf8')))
  } catch (error) {
    throw new StartError(`${path} is no request for a page: ${(error as Error).message}`)
  }
}

function readPort(text: string): number {
  const port = Number(text)
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new UsageError(`--debug-port takes a port, not ${text}`)
  return port
}
