/**
 * Computes path data for the gear, the wave and the spiral, around 0,0 and without input, so each
 * call gives the same text.
 */
const TEETH = 8

/** A cogwheel: two points at the root and two at the tip of each tooth. */
export function gearPathData(): string {
  // A fifth of a tooth's 45 degrees, so 9: the tip spans 18 degrees, the root 36, and 9 are left
  // as the gap.
  const half = ((2 * Math.PI) / TEETH) * 0.2
  const points = Array.from({ length: TEETH }, (_, tooth) => {
    // The quarter turn back puts the first tooth at the top.
    const middle = (tooth / TEETH) * 2 * Math.PI - Math.PI / 2
    const at = (radius: number, turn: number) =>
      `${(radius * Math.cos(middle + turn)).toFixed(1)},${(radius * Math.sin(middle + turn)).toFixed(1)}`
    return [at(40, -2 * half), at(55, -half), at(55, half), at(40, 2 * half)]
  }).flat()
  return `${points.map((point, i) => `${i ? 'L' : 'M'}${point} `).join('')}Z`
}

export const wavePath = () =>
  `M-300,0${Array.from({ length: 61 }, (_, i) => {
    const x = 10 * i - 300
    return ` L${x},${Math.sin(0.05 * x) * 40}`
  }).join('')}`

export function spiralPath(): string {
  let path = 'M0,0'
  // Three turns; the radius grows by 8 per radian, to about 150.
  for (let angle = 0; angle <= 6 * Math.PI; angle += 0.1)
    path += ` L${8 * angle * Math.cos(angle)},${8 * angle * Math.sin(angle)}`
  return path
}
