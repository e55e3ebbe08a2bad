export interface AspectRatio {
  id: string
  name: string
  w: number
  h: number
  width: number
  height: number
}

const ratio = (w: number, h: number, name: string, width: number, height: number): AspectRatio => ({
  id: `${w}:${h}`,
  name,
  w,
  h,
  width,
  height,
})

export const ASPECT_RATIOS: readonly AspectRatio[] = [
  ratio(16, 9, 'Landscape', 1920, 1080),
  ratio(9, 16, 'Portrait', 1080, 1920),
  ratio(1, 1, 'Square', 1080, 1080),
  ratio(4, 3, 'Standard', 1440, 1080),
  ratio(3, 4, 'Hochformat', 1080, 1440),
  ratio(3, 2, 'Foto', 1620, 1080),
  ratio(2, 3, 'Foto hoch', 1080, 1620),
  ratio(4, 5, 'Instagram', 1080, 1350),
  ratio(21, 9, 'Cinematic', 2560, 1080),
]

export const aspectRatioById = (id: string): AspectRatio | null =>
  ASPECT_RATIOS.find((entry) => entry.id === id) ?? null
