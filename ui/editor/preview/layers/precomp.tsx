import type { ActiveClip, NestedPicture } from '@/common/timeline'
import { LayerList } from '../panel/LayerList'
import type { LayerKind, LayerProps } from './types'

/** A composition is drawn like the film around it, with its transitions, masks and ways to mix. */
const Picture = ({ picture, scene }: { picture: NestedPicture; scene: LayerProps['scene'] }) => (
  <div className="absolute inset-0" style={{ opacity: picture.weight }}>
    <LayerList
      entries={picture.clips
        .filter((clip) => !scene.exportMode || !clip.guideLayer)
        .map((clip) => ({ clip }))}
      scene={{ ...scene, clips: picture.clips }}
    />
  </div>
)

const compositionOf = (clip: ActiveClip, { compositions }: LayerProps['scene']) =>
  compositions.find(({ id }) => id === (clip.compositionId ?? clip.props?.compositionId))

function PrecompLayer({ clip, style, scene }: LayerProps) {
  const composition = compositionOf(clip, scene)
  if (!composition)
    return (
      <div className="flex items-center justify-center text-4xl text-muted" style={style}>
        Missing Composition
      </div>
    )
  const collapses = clip.collapseTransformations
  return (
    <div
      className="relative isolate h-full w-full"
      style={{
        ...style,
        overflow: collapses ? undefined : 'hidden',
        background: collapses ? undefined : composition.backgroundColor,
        transformStyle: collapses ? 'preserve-3d' : style.transformStyle,
      }}
    >
      {clip.nested?.map((picture, i) => (
        <Picture key={i} picture={picture} scene={scene} />
      ))}
    </div>
  )
}

export const precompLayer: LayerKind = { applies: (clip) => clip.type === 'precomp', Layer: PrecompLayer }
