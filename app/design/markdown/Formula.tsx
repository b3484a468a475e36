import { createContext, useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type FormulaDrawing, loadFormulaDrawing } from '../formulas/formula_drawing.ts'
import { sourceMark } from './copied_html.ts'
import './marked_text.ts'
import styles from './Formula.module.css'
import { drawInTurn } from './formula_turns.ts'

interface FormulaProps {
  readonly tex: string
  /** With its signs, for as long as it is not drawn, and for what can't be. */
  readonly raw: string
  readonly isDisplayed: boolean
}

/** Whether more may come within the formulas below. */
export const IsBeingWritten = createContext(false)

let drawing: FormulaDrawing | undefined

export function Formula({ tex, raw, isDisplayed }: FormulaProps) {
  const place = useRef<HTMLSpanElement>(null)
  const isBeingWritten = useContext(IsBeingWritten)
  const [canDraw, setCanDraw] = useState(drawing !== undefined)
  useEffect(() => {
    // It may have come since this one was drawn.
    if (drawing) return setCanDraw(true)
    loadFormulaDrawing().then(
      (loaded) => {
        drawing = loaded
        setCanDraw(true)
      },
      () => {},
    )
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is drawn once the program for it is there
  useLayoutEffect(() => {
    const element = place.current
    if (!element) return
    if (!drawing || !element.firstChild) element.textContent = raw
    if (!drawing) return
    const { draw } = drawing
    return drawInTurn(element, () => {
      const drawn = draw(tex, isDisplayed)
      // Half a command can't be drawn, and its source in between would move the text below to and fro.
      if (!drawn && isBeingWritten && element.childElementCount > 0) return
      element.replaceChildren(...(drawn ? [sourceMark, drawn, sourceOf(sourceMark + raw)] : [raw]))
    })
  }, [tex, raw, isDisplayed, canDraw, isBeingWritten])
  return <span ref={place} className={styles.formula} data-formula={isDisplayed ? 'displayed' : 'inline'} />
}

/** Lies over the formula, unseen: whoever marks and copies that has its source, not a heap of letters. */
function sourceOf(raw: string): HTMLElement {
  const source = document.createElement('span')
  source.dataset.source = ''
  source.ariaHidden = 'true'
  source.textContent = raw
  return source
}
