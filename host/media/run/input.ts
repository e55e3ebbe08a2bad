/** As FFmpeg names pictures of which each has a number. */
const NUMBERED = /%\d*d/

/** A picture whose own name reads like that, such as "20%dicht.tiff", is one file all the same. */
export const pictureInput = (path: string) => [
  ...(NUMBERED.test(path) && /\.(tiff?|jpe?g|png|bmp|webp)$/i.test(path) ? ['-pattern_type', 'none'] : []),
  ...['-i', path],
]
