import { Menu } from 'lucide-react'
import type { LearningActivityOption } from '../../../../protocol/learning/activities.ts'
import { OrderableRows } from '../../../design/lists/OrderableRows.tsx'
import { MarkdownTextView } from '../../../design/markdown/MarkdownTextView.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './OrderedRows.module.css'
import { PartMark } from './PartMark.tsx'

interface OrderedRowsProps {
  readonly items: readonly LearningActivityOption[]
  /** Hears the ids in their new order. Without it the order is final. */
  readonly onOrdered: ((ids: readonly string[]) => void) | undefined
  /** Place by place, once the order was judged. */
  readonly rightPlaces: readonly boolean[]
}

/** Steps to be put in order. */
export function OrderedRows({ items, onOrdered, rightPlaces }: OrderedRowsProps) {
  const texts = useTexts().unitStudy
  return (
    <OrderableRows
      items={items}
      onOrdered={onOrdered && ((moved) => onOrdered(moved.map(({ id }) => id)))}
      idOf={({ id }) => id}
      handleIcon={Menu}
      handleOf={(_, place) => ({
        label: texts.moveItem({ number: place + 1 }),
        key: `activity-move-${place}`,
      })}
      className={styles.rows}
      rowClassName={styles.row}
    >
      {({ text }, place) => (
        <>
          <span className={styles.number}>{place + 1}</span>
          <div className={styles.text}>
            <MarkdownTextView text={text} fontSize={16} />
          </div>
          <PartMark isRight={rightPlaces[place]} />
        </>
      )}
    </OrderableRows>
  )
}
