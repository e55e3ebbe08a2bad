import type { VideoStyle } from '@/common/generation'
import { previewRandom } from './color'
import { STYLE_PATTERNS } from './patterns'
import { STYLE_SCENES } from './scenes'
import { type Drawing, HEIGHT, WIDTH } from './types'

/** A tenth larger, around the middle. */
const BLEED = `translate(${-WIDTH / 20} ${-HEIGHT / 20}) scale(1.1)`

interface StyleSceneProps {
  style: Pick<VideoStyle, 'id' | 'preview'>
  /** Tells several drawings of one page apart. */
  uid: string
}

/** A look as a small picture, drawn from its colours, a scene and a treatment. */
export function StyleScene({ style, uid }: StyleSceneProps) {
  const { colors, scene, pattern } = style.preview
  const [ground, accent, main] = colors
  const page = uid.replace(/[^a-z\d]/gi, '')
  const drawing: Drawing = {
    ground,
    accent,
    main,
    id: (name) => `sp${page}-${name}`,
    random: previewRandom(style.id),
  }
  const draw = STYLE_SCENES[scene] ?? STYLE_SCENES.landscape!
  const treatment = STYLE_PATTERNS[pattern] ?? {}
  // In this order, so that the same numbers meet the same parts each time.
  const filter = treatment.filter?.(drawing)
  const picture = draw(drawing)
  const overlay = treatment.overlay?.(drawing)
  return (
    <svg
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="xMidYMid slice"
      aria-hidden="true"
      className="absolute inset-0 size-full"
    >
      {filter}
      <g filter={filter ? `url(#${drawing.id('scene')})` : undefined}>
        {treatment.bleeds ? <g transform={BLEED}>{picture}</g> : picture}
      </g>
      {overlay}
    </svg>
  )
}
