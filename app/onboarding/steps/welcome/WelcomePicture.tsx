import { Bookmark, Sparkles } from 'lucide-react'
import styles from './WelcomePicture.module.css'

/** A page, a bookmark and an answer around the browser's own sign. */
export function WelcomePicture() {
  return (
    <div aria-hidden className={styles.picture}>
      <div className={styles.halo} />
      <div className={styles.page}>
        <img src="/wallpapers/dawn.svg" alt="" draggable={false} />
        <i />
        <i />
        <i />
      </div>
      <div className={styles.note}>
        <Bookmark size={18} />
        <i />
        <i />
      </div>
      <img className={styles.sign} src="/icon.png" alt="" draggable={false} />
      <div className={styles.answer}>
        <Sparkles size={18} />
        <span>
          <i />
          <i />
        </span>
      </div>
    </div>
  )
}
