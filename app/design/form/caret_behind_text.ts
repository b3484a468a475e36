import { type RefObject, useLayoutEffect } from 'react'

/** A field that opens with text in it goes on behind the last letter. */
export function useCaretBehindText(field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>): void {
  useLayoutEffect(() => {
    const end = field.current?.value.length ?? 0
    field.current?.setSelectionRange(end, end)
  }, [field])
}
