import styles from './TabStackPicture.module.css'

/** A page that shrinks into its place among the others. */
export function TabStackPicture({ isDesktop }: { readonly isDesktop: boolean }) {
  return (
    <div aria-hidden className={styles.device} data-desktop={isDesktop}>
      <div className={styles.cards}>
        {['ocean', 'sand', 'lagoon', 'rose'].map((wallpaper) => (
          <div key={wallpaper} className={styles.card}>
            <img src={`/wallpapers/${wallpaper}.svg`} alt="" draggable={false} />
            <i />
            <i />
          </div>
        ))}
      </div>
      {!isDesktop && (
        <>
          <div className={styles.bar} />
          <div className={styles.finger} />
        </>
      )}
    </div>
  )
}
