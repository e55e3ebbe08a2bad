const SQUARE = 64
/** Of equal pictures. */
const MOST = 99

const inDecibels = (sum, count) =>
  sum > 0 ? Math.min(MOST, 10 * Math.log10((255 ** 2 * count) / sum)) : MOST

/**
 * How like a film's picture is to the page's in decibels, and the square in which they differ most. Films hold colours
 * for four pixels at once: what lies between the page's own colour and that of `filmed` is no difference. All have
 * 32 bits a pixel.
 */
export function likeness(page, filmed, film, width) {
  const across = Math.ceil(width / SQUARE)
  const height = page.length / 4 / width
  const sums = new Float64Array(across * Math.ceil(height / SQUARE))
  const differences = new Uint8Array(page.length).fill(255)
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at += 4) {
      let sum = 0
      for (let i = at; i < at + 3; i++) {
        const [least, most] = page[i] < filmed[i] ? [page[i], filmed[i]] : [filmed[i], page[i]]
        const miss = Math.max(0, least - film[i], film[i] - most)
        differences[i] = Math.min(255, 10 * miss)
        sum += miss ** 2
      }
      sums[Math.floor(y / SQUARE) * across + Math.floor(x / SQUARE)] += sum
    }
  const worst = sums.indexOf(Math.max(...sums))
  const all = sums.reduce((all, sum) => all + sum, 0)
  return {
    decibels: inDecibels(all, width * height * 3),
    square: {
      decibels: inDecibels(sums[worst], SQUARE ** 2 * 3),
      x: (worst % across) * SQUARE,
      y: Math.floor(worst / across) * SQUARE,
    },
    differences,
  }
}
