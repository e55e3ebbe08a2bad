import { clamp } from '@/common/basics'

/** "#rrggbb", with two more digits where there is a fourth channel; each up to 255. */
export const hexOfRgb = (channels: readonly number[]): string =>
  `#${channels.map((value) => clamp(Math.round(value), 0, 255).toString(16).padStart(2, '0')).join('')}`
