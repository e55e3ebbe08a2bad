const at = (x: number, y: number) => `${x.toFixed(2)},${y.toFixed(2)}`

function lineThrough(steps: number, pointAt: (share: number) => [x: number, y: number]): string {
  const points = Array.from({ length: steps + 1 }, (_, k) => at(...pointAt(k / steps)))
  return `M${points.join(' L')}`
}

/** Lines for texts to run along, in pixels of their own box. Angles are degrees. */
export function arcPathData(width: number, height: number, from = 180, to = 360): string {
  const [rx, ry] = [width / 2, height / 2]
  const pointAt = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180
    return at(width / 2 + rx * Math.cos(angle), height + ry * Math.sin(angle))
  }
  return `M${pointAt(from)} A${at(rx, ry)} 0 ${Math.abs(to - from) > 180 ? 1 : 0} 1 ${pointAt(to)}`
}

export const wavePathData = (width: number, height: number, cycles = 2, amplitude = 1): string =>
  lineThrough(100, (share) => [
    share * width,
    height / 2 + (height / 4) * amplitude * Math.sin(share * cycles * 2 * Math.PI),
  ])

export const circlePathData = (r: number): string =>
  `M${2 * r},${r} A${r},${r} 0 1 1 0,${r} A${r},${r} 0 1 1 ${2 * r},${r}`

/** Begins and ends at the bottom: letters stand upright at the top, around the middle of the way. */
export const overheadCirclePathData = (r: number): string =>
  `M${r},${2 * r} A${r},${r} 0 1 1 ${r},0 A${r},${r} 0 1 1 ${r},${2 * r}`

export const spiralPathData = (r: number, turns = 2): string =>
  lineThrough(60 * turns, (share) => {
    const angle = share * turns * 2 * Math.PI
    return [r + share * r * Math.cos(angle), r + share * r * Math.sin(angle)]
  })
