import { getOrMake } from '@/common/basics'

const factors = new Map<number, { cos: Float64Array; sin: Float64Array }>()

const factorsOf = (size: number) =>
  getOrMake(factors, size, () => {
    const angle = (_: number, k: number) => (2 * Math.PI * k) / size
    const angles = Float64Array.from({ length: size >> 1 }, angle)
    return { cos: angles.map(Math.cos), sin: angles.map(Math.sin) }
  })

/** Forward Fourier transform in place, unscaled; with both swapped it goes back. The length is a power of two. */
export function fft(re: Float64Array, im: Float64Array) {
  const size = re.length
  for (let i = 1, j = 0; i < size; i++) {
    let bit = size >> 1
    for (; j & bit; bit >>= 1) j ^= bit
    j ^= bit
    if (i >= j) continue
    const a = re[i]!
    const b = im[i]!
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
        const c = cos[k * step]!
        const s = sin[k * step]!
        const a = start + k
        const b = a + half
        const x = re[b]!
        const y = im[b]!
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

/** The sums of a[i + lag] * b[i] for every lag at once; those of negative ones lie at the end. */
export function productsOf(a: ArrayLike<number>, b: ArrayLike<number>): Float64Array {
  const size = 2 ** Math.ceil(Math.log2(a.length + b.length))
  const [re, im] = [new Float64Array(size), new Float64Array(size)]
  // Both in one transform, as its real and its imaginary part.
  re.set(a)
  im.set(b)
  fft(re, im)
  const [product, turned] = [new Float64Array(size), new Float64Array(size)]
  for (let k = 0; k < size; k++) {
    const other = (size - k) % size
    const [aRe, aIm] = [(re[k]! + re[other]!) / 2, (im[k]! - im[other]!) / 2]
    const [bRe, bIm] = [(im[k]! + im[other]!) / 2, (re[other]! - re[k]!) / 2]
    product[k] = aRe * bRe + aIm * bIm
    // Its other sign makes the forward transform the way back.
    turned[k] = aRe * bIm - aIm * bRe
  }
  fft(product, turned)
  return product.map((sum) => sum / size)
}
