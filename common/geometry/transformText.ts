/** What a style's transform does, with translations in the text's own units. */
interface FlatTransform {
  scale: number
  tx: number
  ty: number
  rot: number
  /** Turn around the upright axis, in degrees. */
  rotY: number
}

const STEPS: Readonly<Record<string, (all: FlatTransform, values: number[]) => void>> = {
  translateX: (all, [x = 0]) => void (all.tx += x),
  translateY: (all, [y = 0]) => void (all.ty += y),
  translate: (all, [x = 0, y = 0]) => {
    all.tx += x
    all.ty += y
  },
  scale: (all, [factor = 1]) => void (all.scale *= factor),
  rotate: (all, [turn = 0]) => void (all.rot += turn),
  rotateY: (all, [turn = 0]) => void (all.rotY += turn),
}

export function parseTransformText(text: string | undefined): FlatTransform {
  const all: FlatTransform = { scale: 1, tx: 0, ty: 0, rot: 0, rotY: 0 }
  for (const [, name, values] of (text ?? '').matchAll(/(\w+)\(([^)]*)\)/g)) {
    const numbers = values!.split(',').map((value) => Number.parseFloat(value))
    STEPS[name!]?.(
      all,
      numbers.map((value) => (Number.isFinite(value) ? value : Number(name === 'scale'))),
    )
  }
  return all
}
