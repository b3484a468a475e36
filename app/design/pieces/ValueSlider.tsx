import { Slider, SliderFill, SliderThumb, SliderTrack } from 'react-aria-components/Slider'
import styles from './ValueSlider.module.css'

interface ValueSliderProps {
  readonly value: number
  readonly onChanged: (value: number) => void
  /** The value at which the finger let go. */
  readonly onChangeEnd?: (value: number) => void
  readonly min?: number
  readonly max?: number
  /** Into how many steps the range is divided; continuous without it. */
  readonly divisions?: number
  readonly semanticLabel: string
  readonly isDisabled?: boolean
  readonly 'data-testid'?: string
}

const farSteps = 24

export function ValueSlider({
  value,
  onChanged,
  onChangeEnd,
  min = 0,
  max = 1,
  divisions,
  semanticLabel,
  isDisabled = false,
  ...rest
}: ValueSliderProps) {
  return (
    <Slider
      {...rest}
      className={styles.slider ?? ''}
      aria-label={semanticLabel}
      value={value}
      onChange={onChanged}
      {...(onChangeEnd && { onChangeEnd })}
      minValue={min}
      maxValue={max}
      step={(max - min) / (divisions ?? 1000)}
      isDisabled={isDisabled}
      data-far-steps={(divisions && divisions <= farSteps) || undefined}
    >
      <SliderTrack className={styles.track ?? ''}>
        <SliderFill className={styles.fill ?? ''} />
        <SliderThumb className={styles.thumb ?? ''} />
      </SliderTrack>
    </Slider>
  )
}
