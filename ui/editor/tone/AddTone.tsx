import type { DialogProps } from '@/ui/editor/features'
import { useEditor } from '@/ui/editor/state'
import { ToneGeneratorDialog } from './ToneGeneratorDialog'

export function AddTone({ onClose }: DialogProps) {
  const { dispatch, playhead } = useEditor()
  return (
    <ToneGeneratorDialog
      currentTime={playhead.getEditTime()}
      onClose={onClose}
      onAdd={(payload) => dispatch({ type: 'ADD_TONE_CLIP', payload })}
    />
  )
}
