import { outlineOf } from '@/ui/render/shapes'

/** A ready-made mask; its outline lies around (0, 0) in hundredths of the frame's shorter side. */
interface MaskShape {
  id: string
  nameDe: string
  defaultParams: Record<string, number>
  /** `aspect` is the frame's width over its height. */
  outline(params: Record<string, number>, aspect: number): string
  /** Softer than the others from the start. */
  isSoft?: boolean
  /** Of a soft one from its middle to its edge, where the middle is to stay whole. */
  half?: number
}

const corners = (points: number, outerRadius: number, innerRadius?: number) =>
  outlineOf({ shapeType: innerRadius ? 'star' : 'polygon', points, outerRadius, innerRadius })

const ellipse = (radiusX: number, radiusY: number) => outlineOf({ shapeType: 'ellipse', radiusX, radiusY })

const roundedBox = (width: number, height: number, roundness: number) =>
  outlineOf({ shapeType: 'rectangle', width, height, roundness })

const HEART =
  'M0 36C-14 22-40 8-40-12C-40-26-30-34-20-34C-10-34-4-28 0-20C4-28 10-34 20-34C30-34 40-26 40-12C40 8 14 22 0 36Z'

const shape = (
  id: string,
  nameDe: string,
  outline: MaskShape['outline'],
  extra: Partial<MaskShape> = {},
): MaskShape => ({ id, nameDe, defaultParams: {}, outline, ...extra })

export const MASK_SHAPE_PRESETS: readonly MaskShape[] = [
  shape('circle', 'Kreis', () => ellipse(38, 38)),
  shape('oval', 'Oval', () => ellipse(42, 28)),
  shape('rounded-rect', 'Abgerundet', ({ roundness = 20 }) => roundedBox(80, 80, Math.min(50, roundness)), {
    defaultParams: { roundness: 20 },
  }),
  shape('triangle', 'Dreieck', () => corners(3, 40)),
  shape('diamond', 'Raute', () => 'M0-45L35 0 0 45-35 0Z'),
  shape('pentagon', 'Fünfeck', () => corners(5, 40)),
  shape('hexagon', 'Sechseck', () => corners(6, 40)),
  shape('star', 'Stern', () => corners(5, 42, 18)),
  shape('burst', 'Strahlenstern', () => corners(12, 42, 30)),
  shape('heart', 'Herz', () => HEART),
  shape('cross', 'Kreuz', () => {
    const [arm, half] = [40, 14]
    const [a, b] = [arm - half, 2 * half]
    return `M${-half} ${-arm}h${b}v${a}h${a}v${b}h${-a}v${a}h${-b}v${-a}h${-a}v${-b}h${a}Z`
  }),
  shape('arrow', 'Pfeil', () => 'M-40-12H5V-30L40 0 5 30V12H-40Z'),
  shape(
    'rect-soft',
    'Weicher Rahmen',
    (_, aspect) => roundedBox(84 * Math.max(1, aspect), 84 * Math.max(1, 1 / aspect), 4),
    { isSoft: true, half: 42 },
  ),
  // Reaches so far out that only its right edge is ever seen.
  shape('half-soft', 'Weiche Hälfte', () => 'M-900-900H0V900H-900Z', { isSoft: true }),
]
