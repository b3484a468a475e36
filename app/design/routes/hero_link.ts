import { atom } from 'jotai'
import type { ReactNode } from 'react'
import { StateError } from '../../platform/state_error.ts'
import { store } from '../../platform/store.ts'
import type { GlassModalStack } from '../overlays/overlay_stack.ts'
import type { HeroShape } from './hero_shapes.ts'

/** What a page opens out of, while it is on the screen. */
export interface HeroSource {
  readonly element: HTMLElement
  readonly shape: HeroShape
  /** What is seen in the shape, also while it moves. */
  readonly content: ReactNode
  readonly stack: GlassModalStack
}

/** Ties a shape on a screen to the page that opens out of it, one at a time. */
export class HeroLink {
  readonly #isOpen = atom(false)
  /** Meanwhile the page stands for the shape. */
  readonly isOpenProvider = atom((get) => get(this.#isOpen))
  #source: HeroSource | undefined

  get source(): HeroSource | undefined {
    return this.#source
  }

  readonly sizeOfSource = () => this.#source?.element.getBoundingClientRect()

  attach(source: HeroSource): () => void {
    if (this.#source && this.#source.element !== source.element) {
      throw new StateError('A LiquidHeroLink cannot be attached to more than one anchor.')
    }
    this.#source = source
    return () => {
      if (this.#source === source) this.#source = undefined
    }
  }

  /** For one page, until the answer is called. */
  claim(): { readonly source: HeroSource; readonly release: () => void } {
    if (store.get(this.#isOpen)) {
      throw new StateError(
        'A LiquidHeroLink already has an active route. Wait for it to finish before reusing the link.',
      )
    }
    const source = this.#source
    if (!source) {
      throw new StateError(
        'LiquidHeroPageRoute requires an active LiquidHeroAnchor when opening. Keep the link in the source State and push while that source is active. Removing the anchor after opening is supported.',
      )
    }
    store.set(this.#isOpen, true)
    let isReleased = false
    const release = () => {
      // By then another page may have it.
      if (!isReleased) store.set(this.#isOpen, false)
      isReleased = true
    }
    return { source, release }
  }
}
