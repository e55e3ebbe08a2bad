import { type SteadySettings, steadiesAll, steady } from '@/common/motion'
import { mediumOf, type Stabilization, type TimelineClip } from '@/common/project'
import { inWords } from '@/common/reasons'
import { sourceStretchOf } from '@/common/timeline'
import { useDispatch, useEditorSelector, useLastingWork } from '@/ui/editor/state'
import { useKept } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import { knownMotion, measureMotion, measuringName, settingsOf, steadyAction } from './measure'

/** Measures a clip's shaking and takes it out. */
export function useStabilizer(clip: TimelineClip) {
  const dispatch = useDispatch()
  const media = useEditorSelector((state) => mediumOf(clip, state.media))
  const stretch = sourceStretchOf(clip, media)
  const [changes, setChanges] = useKept<Partial<SteadySettings>>(`${clip.id} steadying`, {})
  const settings = { ...settingsOf(clip), ...changes }
  const name = stretch && measuringName(stretch)
  const isAtWork = useLastingWork(name) !== null
  const motion = knownMotion(stretch)
  const isApplied = clip.stabilization?.status === 'applied'

  const analyse = async () => {
    if (!stretch) return globalToast.error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
    try {
      await measureMotion(stretch)
    } catch (reason) {
      console.error('[StabilizationPanel] Analysis failed:', reason)
      globalToast.error(inWords(reason) || 'Analyse fehlgeschlagen')
    }
  }
  const apply = () => {
    if (motion) dispatch(steadyAction(clip, motion, settings))
    setChanges({})
  }
  const remove = () => {
    const stabilization: Stabilization = { ...settings, status: null, corrections: [], cropRect: null }
    dispatch({ type: 'SET_STABILIZATION', payload: { clipId: clip.id, stabilization } })
  }
  return {
    settings,
    change: (patch: Partial<SteadySettings>) => setChanges((old) => ({ ...old, ...patch })),
    /** What the present settings would do; none before the analysis. */
    outlook: motion ? steady(motion, settings) : null,
    /** The analysis that is under way. */
    work: isAtWork ? name : null,
    isApplied,
    /** The clip plays pictures now that it didn't when it was measured. */
    isPartial: isApplied && stretch !== null && !steadiesAll(clip.stabilization!, stretch),
    analyse,
    apply,
    remove,
  }
}
