import { useAtomValue } from 'jotai'
import styles from './ReaderPage.module.css'
import { ReaderPageSheet } from './ReaderPageSheet.tsx'
import { ReaderTopBar } from './ReaderTopBar.tsx'
import { paperStyle } from './reader_look.ts'
import { readerPreferencesProvider } from './reader_records.ts'
import type { ReaderSession } from './reader_session.ts'

/** What somebody reads, on the card of its tab: it stands still. */
export function ReaderPicture({ session }: { readonly session: ReaderSession }) {
  const { layout, page, query } = useAtomValue(session.stateProvider)
  const { paper, flow } = useAtomValue(readerPreferencesProvider)
  if (!layout) return undefined
  const pages = Array.from({ length: layout.format.pagesPerSpread }, (_, side) => page + side)
  return (
    <div className={styles.screen} {...paperStyle(paper)}>
      <div className={styles.reader}>
        <ReaderTopBar session={session} />
        <div className={styles.area} data-flow={flow}>
          <div className={styles.spread} dir={session.isRightToLeft ? 'rtl' : 'ltr'}>
            {pages.map((shown) => (
              <ReaderPageSheet key={shown} {...{ session, layout, query }} page={shown} />
            ))}
          </div>
        </div>
      </div>
    </div>
  )
}
