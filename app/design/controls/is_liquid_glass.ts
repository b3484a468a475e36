/** For a movement that differs between the two looks. What only looks different is a matter of CSS. */
export function isLiquidGlass(): boolean {
  return document.documentElement.dataset.glass === 'liquid'
}
