import { channelTable, mapInPlace } from './pixels'
import type { Pixels } from './types'

const decoded = (v: number) => (v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4)
const encoded = (x: number) => (x <= 0.0031308 ? 12.92 * x : 1.055 * x ** (1 / 2.4) - 0.055)

/** Light is told apart in so many steps. */
const STEPS = 4095

const toLinear = channelTable((code) => 255 * decoded(code / 255))
const fromLinear = channelTable((code) => 255 * encoded(Math.round((code / 255) * STEPS) / STEPS))

export const decodeSrgbInPlace = (image: Pixels) => mapInPlace(image, toLinear)
export const encodeSrgbInPlace = (image: Pixels) => mapInPlace(image, fromLinear)
