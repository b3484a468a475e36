import { useEffect, useState } from 'react'

/** These are in the browser's cache, so they show without a moment of "loading". */
const loaded = new Set<string>()

interface LoadedPicture {
  /** The latest one that has loaded: it stays until the next is there. */
  readonly source: string | undefined
  readonly hasFailed: boolean
}

export function useLoadedPicture(source: string): LoadedPicture {
  const [picture, setPicture] = useState<LoadedPicture>({ source: undefined, hasFailed: false })
  useEffect(() => {
    let isLatest = true
    const image = new Image()
    image.src = source
    image.decode().then(
      () => {
        loaded.add(source)
        if (isLatest) setPicture({ source, hasFailed: false })
      },
      () => {
        loaded.delete(source)
        if (isLatest) setPicture({ source: undefined, hasFailed: true })
      },
    )
    return () => {
      isLatest = false
    }
  }, [source])
  return loaded.has(source) ? { source, hasFailed: false } : picture
}
