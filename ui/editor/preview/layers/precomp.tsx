import type { ActiveClip, NestedPicture } from '@/common/timeline'
import { useStoreSelector } from '@/ui/shell/store'
import { LayerList } from '../panel/LayerList'
import { usePreviewScope } from '../panel/previewScope'
import { useWholeFrames } from '../panel/useWholeFrames'
import type { LayerKind, LayerProps } from './types'

/** A composition is drawn like the film around it, with its transitions, masks and ways to mix. */
function Picture({ picture, scene }: { picture: NestedPicture; scene: LayerProps['scene'] }) {
  const scope = usePreviewScope()
  const isStepped = useStoreSelector(scope.frameByFrame, (isOn) => isOn)
  const { parts } = useWholeFrames(picture.clips, scope, {
    isOn: !scene.exportMode && !isStepped,
    isDragged: scene.motion === 'drag',
  })
  return (
    <div className="absolute inset-0" style={{ opacity: picture.weight }}>
      <LayerList
        entries={parts.filter(({ clip }) => !scene.exportMode || !clip.guideLayer)}
        // It may be enlarged as a whole.
        scene={{ ...scene, seen: undefined, clips: picture.clips }}
      />
    </div>
  )
}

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
