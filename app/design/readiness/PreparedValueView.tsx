import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useReadiness } from './readiness_gate.ts'

interface PreparedValueViewProps<Value> {
  readonly value: Value
  readonly children: (value: Value) => ReactNode
}

/** Shows a value, but no new one while the part of the window around it moves. */
export function PreparedValueView<Value>({ value, children }: PreparedValueViewProps<Value>): ReactNode {
  const isHeld = useReadiness()?.isMoving ?? false
  const last = useRef<{ readonly view: ReactNode }>(undefined)
  const view = isHeld && last.current ? last.current.view : children(value)
  useLayoutEffect(() => {
    last.current = { view }
  })
  return view
}
