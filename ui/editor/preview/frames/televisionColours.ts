/** The red, green and blue of American television in those of a screen, for linear light. */
export const TO_SCREEN = [
  [0.9395, 0.0502, 0.0103],
  [0.0178, 0.9658, 0.0164],
  [-0.0016, -0.0044, 1.006],
] as const

const STEPS = 16_384
const toLight = (code: number) => (code <= 0.04045 ? code / 12.92 : ((code + 0.055) / 1.055) ** 2.4)
const toCode = (light: number) => (light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055)
const lights = Float64Array.from({ length: 256 }, (_, code) => toLight(code / 255) * STEPS)
const codes = Uint8Array.from({ length: STEPS + 1 }, (_, light) => Math.round(toCode(light / STEPS) * 255))

/** Gives a picture the colours that a player shows, in far less time than a filter on the page. */
export function showOnScreen(pixels: Uint8ClampedArray): void {
  const [[rr, rg, rb], [gr, gg, gb], [br, bg, bb]] = TO_SCREEN
  for (let i = 0; i < pixels.length; i += 4) {
    const r = lights[pixels[i]!]!
    const g = lights[pixels[i + 1]!]!
    const b = lights[pixels[i + 2]!]!
    pixels[i] = codes[(rr * r + rg * g + rb * b) | 0]!
    pixels[i + 1] = codes[(gr * r + gg * g + gb * b) | 0]!
    pixels[i + 2] = codes[Math.max(0, Math.min(STEPS, br * r + bg * g + bb * b)) | 0]!
  }
}
