import { useClip } from '@/ui/editor/inspector'
import { FixedSection } from '@/ui/editor/kit'
import { StabilizerControls } from './StabilizerControls'

export function StabilizerSection() {
  const { clip } = useClip()
  return (
    <FixedSection
      title="Stabilisierung"
      icon="video_stable"
      hasChanges={clip.stabilization?.status === 'applied'}
    >
      <StabilizerControls clip={clip} />
    </FixedSection>
  )
}
