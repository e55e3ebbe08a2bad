/** Effects of the processor that draw with a canvas, which tests outside of a browser lack. */
export const NEED_A_CANVAS: ReadonlySet<string> = new Set([
  ...['write-on', 'stroke-reveal', 'timecode', 'audioWaveform', 'audioSpectrum', 'lensFlare'],
])
