/**
 * FFmpeg's labels for a film in the colours of a screen. Players show small films without a label in those of old
 * television; without a graphics card, converting each picture takes them most of a test's time.
 */
export const SCREEN_COLOURS = [
  ...['-colorspace', 'smpte170m', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
]
