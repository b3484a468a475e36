import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type FormulaDrawing, loadFormulaDrawing } from '../formulas/formula_drawing.ts'
import { drawInTurn } from './formula_turns.ts'

interface FormulaProps {
  readonly tex: string
  /** With its signs, for as long as it is not drawn, and for what can't be. */
  readonly raw: string
  readonly isDisplayed: boolean
}

let drawing: FormulaDrawing | undefined

export function Formula({ tex, raw, isDisplayed }: FormulaProps) {
  const place = useRef<HTMLSpanElement>(null)
  const [canDraw, setCanDraw] = useState(drawing !== undefined)
  useEffect(() => {
    if (drawing) return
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
    return drawInTurn(element, () => element.replaceChildren(draw(tex, isDisplayed) ?? raw))
  }, [tex, raw, isDisplayed, canDraw])
  return <span ref={place} data-formula={isDisplayed ? 'displayed' : 'inline'} />
}
