import { ownTabNumber } from './own_tab.ts'
import { actsForPerson, hasMetPerson } from './person.ts'

type Prepare = (values: readonly unknown[]) => readonly unknown[] | Promise<readonly unknown[]>

interface IconDetails {
  readonly imageData?: unknown
  readonly path?: unknown
}

/** Sharp at 20 pixels on most screens. */
const wantedIcon = 40

function bestOf(given: unknown): unknown {
  if (typeof given !== 'object' || given === null || given instanceof ImageData) return given
  const sizes = Object.keys(given).sort((a, b) => Number(a) - Number(b))
  const best = sizes.find((size) => Number(size) >= wantedIcon) ?? sizes.at(-1) ?? ''
  return (given as Record<string, unknown>)[best]
}

/** The window can't read the extension's files. */
async function iconOf({ imageData, path }: IconDetails): Promise<string | undefined> {
  const image = bestOf(imageData)
  if (image instanceof ImageData) {
    const canvas = new OffscreenCanvas(image.width, image.height)
    canvas.getContext('2d')?.putImageData(image, 0, 0)
    return base64Of(await canvas.convertToBlob())
  }
  const file = bestOf(path)
  if (typeof file !== 'string') return undefined
  const response = await fetch(new URL(file, location.href))
  return base64Of(await response.blob())
}

async function base64Of(blob: Blob): Promise<string> {
  return new Uint8Array(await blob.arrayBuffer()).toBase64()
}

/** What an operation is given has to become JSON before it travels. Only the values that aren't yet stand here. */
export const preparations: Readonly<Record<string, Prepare>> = {
  'tabs.getCurrent': () => [ownTabNumber()],
  'permissions.request'(values) {
    if (!hasMetPerson()) throw new Error('This function must be called during a user gesture')
    return values
  },
  'downloads.download': async ([options]) => {
    const { url, ...rest } = options as { readonly url: string }
    // Nobody else can read it.
    return [{ ...rest, url: url.startsWith('blob:') ? await dataUrlOf(url) : url }]
  },
  'scripting.executeScript': ([injection, ...rest]) => {
    const { func, function: older = func, ...options } = injection as Record<string, unknown>
    const code = typeof older === 'function' && { func: String(older) }
    return [{ ...options, ...code, isForPerson: actsForPerson() }, ...rest]
  },
  'action.setIcon': async ([details, ...rest]) => {
    const { tabId, ...icon } = details as IconDetails & { readonly tabId?: number }
    return [{ tabId, icon: await iconOf(icon) }, ...rest]
  },
}

async function dataUrlOf(url: string): Promise<string> {
  const blob = await (await fetch(url)).blob()
  return `data:${blob.type || 'application/octet-stream'};base64,${await base64Of(blob)}`
}
