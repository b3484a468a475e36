import picture from '../../assets/avatars/avatar_0.svg'
import { PreparedImageView } from '../pictures/PreparedImageView.tsx'
import styles from './AccountAvatar.module.css'

/** The picture of the account; everybody has the same one. */
export function AccountAvatar(props: { 'data-testid'?: string }) {
  return (
    <span {...props} className={styles.avatar}>
      <PreparedImageView source={picture} />
    </span>
  )
}
