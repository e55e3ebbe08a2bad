import { findClip } from '@/common/project'
import type { DialogProps } from '@/ui/editor/features'
import { useEditorSelector } from '@/ui/editor/state'
import { EmptyState, Modal } from '@/ui/shell/kit'
import { StabilizerControls } from './StabilizerControls'

export function StabilizationPanel({ onClose }: DialogProps) {
  const clip = useEditorSelector((state) => findClip(state.tracks, state.selectedClipId)?.clip)
  const title = clip?.title || clip?.name
  return (
    <Modal title="Stabilisierung" subtitle={title} icon="video" width={400} onClose={onClose}>
      {clip?.type === 'video' ? (
        <StabilizerControls key={clip.id} clip={clip} onApplied={onClose} />
      ) : (
        <EmptyState icon="video" message="Wähle ein Video in der Timeline aus." />
      )}
    </Modal>
  )
}
