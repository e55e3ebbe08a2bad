/** The timeline lacks these modes, but has others that do the same with a layer's opposite colours. */
export const OPPOSITES: Readonly<Record<string, string>> = { subtract: 'linear-burn', divide: 'color-dodge' }

/** Changes the pixels. */
export function turnColours(pixels: Uint8ClampedArray): void {
  for (let i = 0; i < pixels.length; i += 4)
    for (let channel = i; channel < i + 3; channel++) pixels[channel] = 255 - pixels[channel]!
}
