/** By so much the browser's own conversion of high definition's colours falls short in blue. */
const MISSING_BLUE = 1.056

/** Stored blues that this conversion makes right ones of. */
export const fullBlue = Uint8ClampedArray.from(
  { length: 256 },
  (_, code) => 128 + (code - 128) * MISSING_BLUE,
)

/** Shares of red, green and blue in brightness. */
const [RED, GREEN, BLUE] = [0.2126, 0.7152, 0.0722]
const SHORT = 1 - 1 / MISSING_BLUE

/** Gives pixels that were converted already the blue that they lack. */
export function fillBlue(pixels: Uint8ClampedArray) {
  const scale = 1 / (1 - SHORT * (1 - BLUE))
  for (let i = 0; i < pixels.length; i += 4)
    pixels[i + 2] = (pixels[i + 2]! - SHORT * (RED * pixels[i]! + GREEN * pixels[i + 1]!)) * scale
}
