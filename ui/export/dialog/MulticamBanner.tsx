import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { SmallButton } from '@/ui/shell/kit'

/** A sequence of several cameras shows all angles until it is flattened. */
export function MulticamBanner() {
  const dispatch = useDispatch()
  const compositionId = useEditorSelector((state) => state.activeCompositionId)
  const isMulticam = useEditorSelector((state) =>
    state.compositions.some(({ id, isMulticam }) => id === compositionId && isMulticam),
  )
  if (!isMulticam) return null
  return (
    <div className="flex items-center gap-3 rounded-lg border border-warning/40 p-3">
      <div className="flex-1">
        <p className="font-medium text-[13px]">Multicam-Sequenz erkannt</p>
        <p className="text-muted text-xs">
          Diese Sequenz muss vor dem Export geflattened werden, um die Kamerawinkel aufzulösen.
        </p>
      </div>
      <SmallButton onClick={() => dispatch({ type: 'FLATTEN_MULTICAM', payload: { compositionId } })}>
        Flatten
      </SmallButton>
    </div>
  )
}
