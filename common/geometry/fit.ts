export function fitWithin(width: number, height: number, longerSide: number) {
  const factor = longerSide / Math.max(width, height, 1)
  return { width: Math.max(1, Math.round(width * factor)), height: Math.max(1, Math.round(height * factor)) }
}

/** Where a picture stands that fills a box and is cut at two sides. */
export function cover(width: number, height: number, boxWidth: number, boxHeight: number) {
  const factor = Math.max(boxWidth / Math.max(width, 1), boxHeight / Math.max(height, 1))
  return {
    x: (boxWidth - width * factor) / 2,
    y: (boxHeight - height * factor) / 2,
    width: width * factor,
    height: height * factor,
  }
}

export const isOnItsSide = (rotation: number) => Math.abs(rotation % 180) === 90
