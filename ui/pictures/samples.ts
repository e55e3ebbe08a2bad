/** Sky from top to horizon, sun, far and near hills. */
type Palette = [top: string, horizon: string, sun: string, far: string, near: string]

const PALETTES: readonly Palette[] = [
  ['#2b4a7f', '#f2a65a', '#ffe3b3', '#7a4b6e', '#2e2440'],
  ['#3f8fd2', '#cfe9f7', '#ffffff', '#6aa67a', '#2f6b47'],
  ['#0f1b3d', '#3c4f8f', '#f5f0d0', '#243463', '#0d1530'],
  ['#e2734f', '#f7cf7c', '#fff3cf', '#b0553d', '#5c2b2b'],
  ['#7fb7c9', '#eef3ee', '#fffbe8', '#9fb6bd', '#5d7f8c'],
  ['#4c2a6e', '#e08fb0', '#ffd9e4', '#6f3f7f', '#2d1a44'],
  ['#1f6f6a', '#b7dfb0', '#fbf8c8', '#3f8f6a', '#16443f'],
  ['#8a6a3f', '#f0dcae', '#fffaf0', '#b98f55', '#6b4a2a'],
]

/** Two hills that differ from picture to picture. */
function ridge(seed: number, height: number, swing: number): string {
  // Nine points, 40 apart, span the width from 0 to 320. Y grows downwards, and the two waves
  // together move it by at most 1.5 times the swing: 112 with a swing of 18 stays between 85 and
  // 139.
  const points = Array.from({ length: 9 }, (_, i) => {
    const y = height - swing * Math.sin(i * 0.9 + seed) - (swing / 2) * Math.sin(i * 2.1 + seed * 2)
    return `${i * 40},${y.toFixed(1)}`
  })
  // The two lower corners close the shape, so it fills down to the bottom edge.
  return `0,180 ${points.join(' ')} 320,180`
}

function picture([top, horizon, sun, far, near]: Palette, index: number): string {
  // The remainders keep the sun's centre within 70 to 259 across and 52 to 91 down; index 3 puts
  // it at 81, 81 with radius 14.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 180" preserveAspectRatio="xMidYMid slice">
<linearGradient id="s" x2="0" y2="1"><stop stop-color="${top}"/><stop offset=".75" stop-color="${horizon}"/></linearGradient>
<rect width="320" height="180" fill="url(#s)"/>
<circle cx="${70 + ((index * 67) % 190)}" cy="${52 + ((index * 23) % 40)}" r="${14 + (index % 3) * 5}" fill="${sun}"/>
<polygon points="${ridge(index * 1.7, 112, 18)}" fill="${far}"/>
<polygon points="${ridge(index * 2.9 + 1, 146, 14)}" fill="${near}"/></svg>`
  // Unencoded, the # of the first colour would end the data and start a fragment.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

/** Landscapes that stand for the user's clips on cards. */
export const PREVIEW_PICTURES: readonly string[] = PALETTES.map(picture)

export function previewPictureIndex(text: string): number {
  let hash = 0
  // The bitwise or keeps the hash within 32 bits, where it can turn negative, hence the Math.abs
  // below. For the text ab it goes from 97 to 3105, and with eight pictures the remainder is 1.
  for (let i = 0; i < text.length; i++) hash = (hash * 31 + text.charCodeAt(i)) | 0
  return Math.abs(hash) % PREVIEW_PICTURES.length
}
