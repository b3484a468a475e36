import { useLayoutEffect, useState } from 'react'
import { useReadiness } from '../readiness/readiness_gate.ts'

/** The latest addresses that have loaded. They are still in the browser's cache, so they show at once. */
const loaded = new Set<string>()
const rememberedCount = 300

interface LoadedPicture {
  /** The latest one that has loaded: it stays until the next is there. */
  readonly source: string | undefined
  readonly hasFailed: boolean
}

/** Loads and decodes a picture. A part of the window that is about to move waits for it. */
export function useLoadedPicture(source: string): LoadedPicture {
  const gate = useReadiness()?.gate
  const [picture, setPicture] = useState<LoadedPicture>({ source: undefined, hasFailed: false })
  useLayoutEffect(() => {
    let isLatest = true
    const image = new Image()
    image.src = source
    const decoding = image.decode()
    gate?.track(decoding)
    decoding.then(
      () => {
        remember(source)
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
  }, [source, gate])
  return loaded.has(source) ? { source, hasFailed: false } : picture
}

function remember(source: string): void {
  loaded.delete(source)
  loaded.add(source)
  const [oldest] = loaded
  if (loaded.size > rememberedCount && oldest) loaded.delete(oldest)
}
