import { startPageImages } from '../../../../protocol/host_channels.ts'
import { pair } from '../../../l10n/l10n.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { onClearLocalData } from '../../../platform/local_data.ts'
import { StateError } from '../../../platform/state_error.ts'

/** Small enough to hold up nobody else's messages. */
const pieceLength = 256 * 1024

/** Stores the file as it is, and answers its new name. Fails when the engine can't show it. */
export async function storeOwnPicture(file: File): Promise<string> {
  const picture = await createImageBitmap(file, { resizeWidth: 32, resizeHeight: 32 }).catch(() => undefined)
  if (!picture)
    throw new StateError(
      pair('无法读取这张图片，请选择其他图片。', "This picture can't be read. Please choose another one."),
    )
  picture.close()
  const ending = /\.(png|jpe?g|webp)$/i.exec(file.name)?.[0].toLowerCase() ?? '.png'
  const name = `${Math.round((performance.timeOrigin + performance.now()) * 1000)}${ending}`
  for (let from = 0; from < file.size; from += pieceLength) {
    const piece = new Uint8Array(await file.slice(from, from + pieceLength).arrayBuffer())
    await callHost(startPageImages.write, { name, piece, isLast: from + pieceLength >= file.size })
  }
  return name
}

/** The person's other pictures go, with what is left of those that were never whole. */
export function keepOnlyOwnPicture(imagePath: string | undefined): Promise<void> {
  return callHost(startPageImages.keepOnly, imagePath && fileName(imagePath))
}

const addresses = new Map<string, Promise<string | undefined>>()

/** Where the window can show it, as long as the window is there; none when the file is gone. */
export function ownPictureAddress(imagePath: string): Promise<string | undefined> {
  const name = fileName(imagePath)
  const known = addresses.get(name)
  if (known) return known
  const address = callHost(startPageImages.offer, name).catch(() => undefined)
  addresses.set(name, address)
  void address.then((found) => found === undefined && addresses.delete(name))
  return address
}

/** Only the name counts: the folder is ours. */
function fileName(imagePath: string): string {
  return imagePath.split(/[\\/]/).at(-1) ?? ''
}

onClearLocalData(() => keepOnlyOwnPicture(undefined))
