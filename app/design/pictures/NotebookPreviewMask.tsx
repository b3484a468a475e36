import styles from './NotebookPreviewMask.module.css'

/** Darkens the upper part of a notebook's preview behind its title. `--preview-mask` on a parent takes it back, 1 to 0. */
export function NotebookPreviewMask() {
  return <div aria-hidden className={styles.mask} data-testid="notebook-card-preview-mask" />
}
