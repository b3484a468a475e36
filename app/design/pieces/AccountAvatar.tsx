import picture from '../../assets/avatars/avatar_0.svg'
import styles from './AccountAvatar.module.css'

/** The picture of the account; everybody has the same one. */
export function AccountAvatar(props: { 'data-testid'?: string }) {
  return (
    <span {...props} className={styles.avatar}>
      <img src={picture} alt="" draggable={false} />
    </span>
  )
}
