import { type ReactNode, useEffect, useRef } from 'react'
import { addressBarEditSession } from './address_bar_edit_session.ts'
import { type OpeningPlace, placeOfPress } from './opening_place.ts'
import styles from './SuggestionOption.module.css'

export interface SuggestionOptionProps {
  /** Key of the element, too. */
  readonly id: string
  /** The arrow keys have reached it. */
  readonly isChosen: boolean
  /** Looks the same, since Enter leads there while nothing is chosen. */
  readonly isHighlighted?: boolean
  readonly onTap: (place: OpeningPlace) => void
}

interface Props extends SuggestionOptionProps {
  readonly className?: string | undefined
  readonly children: ReactNode
}

/** A line of a list of suggestions. The keyboard stays in the field above. */
export function SuggestionOption({ id, isChosen, isHighlighted, onTap, className = '', children }: Props) {
  const option = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isChosen) option.current?.scrollIntoView({ block: 'nearest' })
  }, [isChosen])
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field's arrow keys and Enter reach it
    <div
      ref={option}
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={isChosen}
      data-testid={id}
      data-highlighted={isHighlighted || isChosen}
      className={`${styles.option} ${className}`}
      // The engine tells of a move, too, when a line comes to lie below a mouse at rest.
      onPointerMove={({ movementX, movementY }) => {
        if (movementX !== 0 || movementY !== 0) addressBarEditSession.pointAt()
      }}
      onPointerDown={() => addressBarEditSession.settle()}
      onMouseDown={(event) => event.preventDefault()}
      onClick={(event) => onTap(placeOfPress(event))}
      onAuxClick={(event) => event.button === 1 && onTap(placeOfPress(event))}
    >
      {children}
    </div>
  )
}
