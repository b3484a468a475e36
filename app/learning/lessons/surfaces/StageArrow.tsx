export type Point = readonly [x: number, y: number]

interface StageArrowProps {
  readonly from: Point
  readonly to: Point
  /** Both ends belong to what is chosen. */
  readonly isLit: boolean
}

const headLength = 10
const headAngle = 0.5

/** Part of a drawing with the class `arrows`. */
export function StageArrow({ from: [fromX, fromY], to: [toX, toY], isLit }: StageArrowProps) {
  const angle = Math.atan2(toY - fromY, toX - fromX)
  const sides = [angle - headAngle, angle + headAngle].map(
    (side) => `M${toX} ${toY}l${-headLength * Math.cos(side)} ${-headLength * Math.sin(side)}`,
  )
  return <path d={`M${fromX} ${fromY}L${toX} ${toY}${sides.join('')}`} data-lit={isLit || undefined} />
}
