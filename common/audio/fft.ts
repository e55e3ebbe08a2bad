const factors = new Map<number, { cos: Float64Array; sin: Float64Array }>()

function factorsOf(size: number) {
  let found = factors.get(size)
  if (!found) {
    const half = size >> 1
    const angle = (_: number, k: number) => (2 * Math.PI * k) / size
    const angles = Float64Array.from({ length: half }, angle)
    found = { cos: angles.map(Math.cos), sin: angles.map(Math.sin) }
    factors.set(size, found)
  }
  return found
}

/** Forward Fourier transform in place, unscaled. The length is a power of two. */
export function fft(re: Float64Array, im: Float64Array) {
  const size = re.length
  for (let i = 1, j = 0; i < size; i++) {
    let bit = size >> 1
    for (; j & bit; bit >>= 1) j ^= bit
    j ^= bit
    if (i >= j) continue
    const [a, b] = [re[i]!, im[i]!]
    re[i] = re[j]!
    im[i] = im[j]!
    re[j] = a
    im[j] = b
  }
  const { cos, sin } = factorsOf(size)
  for (let half = 1; half < size; half *= 2) {
    const step = size / (half * 2)
    for (let start = 0; start < size; start += half * 2) {
      for (let k = 0; k < half; k++) {
        const [c, s] = [cos[k * step]!, sin[k * step]!]
        const [a, b] = [start + k, start + k + half]
        const [x, y] = [re[b]!, im[b]!]
        const real = x * c + y * s
        const imaginary = y * c - x * s
        re[b] = re[a]! - real
        im[b] = im[a]! - imaginary
        re[a] = re[a]! + real
        im[a] = im[a]! + imaginary
      }
    }
  }
}
