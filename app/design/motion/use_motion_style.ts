import { type RefCallback, useLayoutEffect, useState } from 'react'
import type { Animated } from './animated_value.ts'

type TextProperty = {
  [Name in keyof CSSStyleDeclaration]: CSSStyleDeclaration[Name] extends string ? Name : never
}[keyof CSSStyleDeclaration]

/** Numbers stay bare: write the unit where there is one. */
export type MotionStyle = { readonly [Name in TextProperty & string]?: string | number } & {
  readonly [customProperty: `--${string}`]: string | number
}

/**
 * A ref for the element whose style follows the values, written directly on every change, without a render. Leave
 * these properties out of the element's `style`.
 */
export function useMotionStyle<const Sources extends readonly Animated[]>(
  sources: Sources,
  styleOf: (...values: { [Index in keyof Sources]: number }) => MotionStyle,
): RefCallback<HTMLElement | SVGElement> {
  const [follower] = useState(() => new StyleFollower())
  useLayoutEffect(() => follower.follow(sources, styleOf as (...values: number[]) => MotionStyle))
  return follower.attach
}

class StyleFollower {
  #element: HTMLElement | SVGElement | null = null
  #currentStyle: () => MotionStyle = () => ({})
  #writtenNames: readonly string[] = []

  /** Stays the same function: headless components set themselves up anew for every new ref. */
  readonly attach = (element: HTMLElement | SVGElement | null): void => {
    this.#element = element
    this.#write()
  }

  follow(sources: readonly Animated[], styleOf: (...values: number[]) => MotionStyle): () => void {
    this.#currentStyle = () => styleOf(...sources.map((source) => source.value))
    this.#write()
    const unsubscribes = sources.map((source) => source.subscribe(() => this.#write()))
    return () => {
      for (const unsubscribe of unsubscribes) unsubscribe()
    }
  }

  #write(): void {
    if (!this.#element) return
    const style = this.#currentStyle()
    const names = Object.keys(style)
    const outdated = this.#writtenNames.filter((name) => !(name in style))
    if (outdated.length > 0) writeStyle(this.#element, Object.fromEntries(outdated.map((name) => [name, ''])))
    writeStyle(this.#element, style)
    this.#writtenNames = names
  }
}

export function writeStyle(element: HTMLElement | SVGElement, style: MotionStyle): void {
  for (const [name, value] of Object.entries(style)) {
    if (name.startsWith('--')) element.style.setProperty(name, String(value))
    else element.style[name as TextProperty & 'opacity'] = String(value)
  }
}
