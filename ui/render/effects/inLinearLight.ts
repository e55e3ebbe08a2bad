import { hexOfRgb } from '@/common/colour'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { hexToRgb } from './colours'
import { decodeSrgbInPlace, encodeSrgbInPlace } from './linearLight'
import { type ClipPicture, paint, readPixels, surface } from './picture'
import { copyPixels } from './pixels'
import type { EffectFrame, Pixels } from './types'

const decoded = (image: Pixels | null): Pixels | null => {
  if (!image) return null
  const linear = copyPixels(image)
  decodeSrgbInPlace(linear)
  return linear
}

/** What is left of each code after 8 bits of light, which take much of dark tones. */
const left = decoded({ width: 256, height: 1, data: new Uint8ClampedArray(1024).map((_, i) => i >> 2) })!
encodeSrgbInPlace(left)

/** Lets effects mix light instead of codes, all of a clip's together, on whichever side each is drawn. */
export function inLinearLight<Drawn extends { picture: ClipPicture }>(
  source: ClipPicture,
  { width, height }: { width: number; height: number },
  frame: EffectFrame,
  draw: (source: ClipPicture, frame: EffectFrame) => Drawn,
): Drawn {
  const before = copyPixels(readPixels(source, width, height))
  const light = surface('light of the picture', width, height)
  light.putImageData(new ImageData(decoded(before)!.data, width, height), 0, 0)
  const drawn = draw(light.canvas, {
    ...frame,
    linearLight: false,
    earlierFrame: frame.earlierFrame && ((framesAgo) => decoded(frame.earlierFrame!(framesAgo))),
    getLayerFrame: frame.getLayerFrame && ((other) => decoded(frame.getLayerFrame!(other))),
  })
  const after = readPixels(drawn.picture, width, height)
  encodeSrgbInPlace(after)
  for (let i = 0; i < after.data.length; i++) {
    const code = before.data[i]!
    const kept = left.data[code * 4]!
    // The brighter a tone has become, the less of that it lacks.
    const share = Math.min(1, Math.max(1, code, kept) / after.data[i]!)
    if ((i & 3) !== 3) after.data[i]! += (code - kept) * share
  }
  return { ...drawn, picture: paint(after) }
}

function lightOf(colour: string): string {
  const pixel: Pixels = { width: 1, height: 1, data: Uint8ClampedArray.of(...hexToRgb(colour), 255) }
  decodeSrgbInPlace(pixel)
  return hexOfRgb([...pixel.data.subarray(0, 3)])
}

/** With its colours of that moment as light: what somebody chose or picked from the picture are codes, too. */
export function withLightColours(instance: EffectInstance, time: number): EffectInstance {
  const colours = getEffectDefinition(instance.effectId)?.parameters.filter(({ type }) => type === 'color')
  if (!colours?.length) return instance
  const values = Object.entries(effectParamsAt({ parameters: colours }, instance, time))
  const lit = Object.fromEntries(values.map(([name, colour]) => [name, lightOf(String(colour))]))
  const unkeyed = Object.fromEntries(values.map(([name]) => [name, []]))
  return {
    ...instance,
    params: { ...instance.params, ...lit },
    keyframes: { ...instance.keyframes, ...unkeyed },
  }
}
