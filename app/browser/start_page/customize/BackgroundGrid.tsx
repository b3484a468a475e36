import { Check, Image, Plus } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { usePreference } from '../../../settings/preferences/preference_store.ts'
import { startPageWallpapers } from '../../../settings/preferences/start_page_preference.ts'
import { wallpaperAddress } from '../background/background.ts'
import { ownPictureAddress } from '../background/own_picture.ts'
import { importStartPageImage, updateStartPage } from '../start_page_changes.ts'
import styles from './BackgroundGrid.module.css'
import type { ChangeStartPage } from './CustomizeSheet.tsx'

interface BackgroundGridProps {
  readonly isBusy: boolean
  readonly change: ChangeStartPage
}

/** A picture of the person's own, and the wallpapers. It is seen once it is whole. */
export function BackgroundGrid({ isBusy, change }: BackgroundGridProps) {
  const texts = useTexts().browser.bookmarkHome
  const { backgroundEnabled, useCustomImage, imagePath, wallpaper } = usePreference('startPage')
  const file = useRef<HTMLInputElement>(null)
  const areWhole = useLoaded(startPageWallpapers.map(wallpaperAddress))
  const isOwnInUse = backgroundEnabled && useCustomImage && imagePath !== undefined

  const chooseOwn = () => {
    if (imagePath === undefined || isOwnInUse) file.current?.click()
    else void change(() => updateStartPage({ backgroundEnabled: true, useCustomImage: true }))
  }
  const importChosen = async (input: HTMLInputElement) => {
    const [chosen] = input.files ?? []
    if (chosen) await change(() => importStartPageImage(chosen))
    // The same file can be chosen again.
    input.value = ''
  }

  return (
    <>
      <input
        ref={file}
        type="file"
        accept=".png,.jpg,.jpeg,.webp,image/png,image/jpeg,image/webp"
        hidden
        data-testid="start-page-image-file"
        onChange={(event) => void importChosen(event.currentTarget)}
      />
      {!areWhole && (
        <div className={styles.waiting}>
          <span className={styles.spinner} />
        </div>
      )}
      <div className={styles.grid} hidden={!areWhole}>
        <Tile
          name={texts.chooseImage}
          isSelected={isOwnInUse}
          onTap={isBusy ? undefined : chooseOwn}
          testKey="own"
        >
          {isBusy ? <span className={styles.spinner} /> : <OwnPicture imagePath={imagePath} />}
        </Tile>
        {startPageWallpapers.map((each, index) => (
          <Tile
            key={each}
            name={texts.wallpapers[index] ?? each}
            isSelected={backgroundEnabled && !useCustomImage && wallpaper === each}
            onTap={
              isBusy
                ? undefined
                : () =>
                    void change(() =>
                      updateStartPage({ wallpaper: each, useCustomImage: false, backgroundEnabled: true }),
                    )
            }
            testKey={each}
          >
            <img src={wallpaperAddress(each)} alt="" draggable={false} />
          </Tile>
        ))}
      </div>
    </>
  )
}

interface TileProps {
  readonly name: string
  readonly isSelected: boolean
  readonly onTap: (() => void) | undefined
  readonly testKey: string
  readonly children: ReactNode
}

function Tile({ name, isSelected, onTap, testKey, children }: TileProps) {
  return (
    <PressableBox
      className={styles.tile}
      borderRadius={16}
      onTap={onTap}
      isDisabled={!onTap}
      aria-label={name}
      aria-pressed={isSelected}
      data-testid={`start-page-background-${testKey}`}
    >
      <span className={styles.picture}>{children}</span>
      <span className={styles.name}>{name}</span>
      {isSelected && (
        <span className={styles.check}>
          <Check size={14} strokeWidth={3} />
        </span>
      )}
    </PressableBox>
  )
}

/** What was imported last, also while a wallpaper is shown. */
function OwnPicture({ imagePath }: { readonly imagePath: string | undefined }) {
  const [address, setAddress] = useState<string | 'none'>()
  useEffect(() => {
    let isWanted = true
    setAddress(undefined)
    if (imagePath === undefined) return
    void ownPictureAddress(imagePath).then((found) => isWanted && setAddress(found ?? 'none'))
    return () => {
      isWanted = false
    }
  }, [imagePath])
  if (imagePath === undefined) return <Plus size={36} />
  if (address === undefined) return <span className={styles.spinner} />
  if (address === 'none') return <Image size={28} />
  return <img src={address} alt="" draggable={false} onError={() => setAddress('none')} />
}

/** Whether all pictures can be drawn at once. */
function useLoaded(addresses: readonly string[]): boolean {
  const [isLoaded, setLoaded] = useState(false)
  const all = addresses.join(' ')
  useEffect(() => {
    let isWanted = true
    const decode = (address: string) => {
      const picture = new globalThis.Image()
      picture.src = address
      return picture.decode().catch(() => {})
    }
    void Promise.all(all.split(' ').map(decode)).then(() => isWanted && setLoaded(true))
    return () => {
      isWanted = false
    }
  }, [all])
  return isLoaded
}
