import styles from './CoverImageLayer.module.css'

interface CoverImageLayerProps {
  readonly image: string
  /** Only this part of the picture, in its own pixels. */
  readonly sourceRect?: {
    readonly x: number
    readonly y: number
    readonly width: number
    readonly height: number
  }
  /** Dims it a little, so that text on it can be read. */
  readonly withOverlay?: boolean
}

/** A picture that covers the whole box it lies in, its upper edge always in view. */
export function CoverImageLayer({ image, sourceRect, withOverlay = false }: CoverImageLayerProps) {
  const part =
    sourceRect && `xywh(${sourceRect.x}px ${sourceRect.y}px ${sourceRect.width}px ${sourceRect.height}px)`
  return (
    <div className={styles.layer} data-dimmed={withOverlay || undefined}>
      <img src={image} alt="" draggable={false} style={part ? { objectViewBox: part } : undefined} />
    </div>
  )
}
