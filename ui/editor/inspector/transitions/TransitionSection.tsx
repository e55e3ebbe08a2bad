import { useEffect, useMemo, useState } from 'react'
import { type CutPoint, clipEnd, findCutPoints, type Transition, transitionAtCut } from '@/common/project'
import { transitionKind } from '@/common/timeline'
import { currentProject } from '@/making/world/projects'
import { useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { TRANSITION_CATALOGUE, type TransitionEntry } from '@/ui/render/transitions'
import { EmptyState, Icon } from '@/ui/shell/kit'
import { CardFrame, usePlayback } from '../animation/AnimationCard'
import { playWhenLoaded } from '../animation/playOnce'
import { CardSection } from '../panel/CardSection'
import { useClip } from '../panel/ClipContext'
import { isTransitionFor } from '../panel/cardSearch'
import { applyTransition, cutShown, isCutOf, triedInstead } from './apply'
import { TransitionCutBar } from './CutBar'
import { sampleStill, TransitionSample } from './TransitionSample'
import { TransitionSettings } from './TransitionSettings'

interface TransitionCardProps {
  entry: TransitionEntry
  index: number
  isSelected: boolean
  onClick: () => void
}

function TransitionCard({ entry, index, ...card }: TransitionCardProps) {
  const [isOver, setOver] = useState(false)
  const progress = usePlayback(isOver, {
    category: 'transition',
    defaultDurationMs: 2 * entry.defaultDurationMs,
  })
  return (
    <CardFrame label={entry.nameDe} {...card} onHover={setOver}>
      {isOver ? (
        <TransitionSample entry={entry} index={index} progress={progress} />
      ) : (
        <img src={sampleStill(index)} alt="" draggable={false} className="size-full object-cover" />
      )}
    </CardFrame>
  )
}

/** Seconds of the two clips that are played around a transition just chosen. */
const SHOWN_AROUND = 0.4

/** The cut that was asked for with this clip, until another one is chosen. */
function useChosenCut(cuts: readonly CutPoint[], clipId: string) {
  const request = useEditorView((view) => view.inspectorRequest)
  const [chosen, choose] = useState<CutPoint>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request counts once, not again with each edit
  useEffect(() => {
    const asked = cuts.find(({ id }) => id === request?.cutId)
    if (asked && isCutOf(asked, clipId)) choose(asked)
  }, [request])
  return { cut: cutShown(cuts, clipId, chosen), choose }
}

export function TransitionSection() {
  const { clip } = useClip()
  const editor = useEditor()
  const tracks = useEditorSelector((state) => state.tracks)
  const track = useMemo(
    () => tracks.filter(({ clips }) => clips.some(({ id }) => id === clip.id)),
    [tracks, clip.id],
  )
  const cuts = useMemo(() => findCutPoints(track), [track])
  const end = useMemo(() => Math.max(0, ...tracks.flatMap(({ clips }) => clips.map(clipEnd))), [tracks])
  const { cut, choose: chooseCut } = useChosenCut(cuts, clip.id)
  const current = cut && transitionAtCut(track, cut)
  const apply = (transition: Transition | null) => {
    if (cut) void applyTransition(currentProject.get()!, cut, transition, current?.sfx)
  }
  const choose = ({ time }: CutPoint, entry: TransitionEntry) => {
    const transition = triedInstead(current, entry)
    apply(transition)
    const reach = (transition.duration ?? entry.defaultDurationMs / 1000) + SHOWN_AROUND
    void playWhenLoaded(editor, { from: Math.max(0, time - reach), to: Math.min(end, time + reach) })
  }
  return (
    <CardSection title="Übergang" tab="uebergang">
      {(search) => (
        <>
          <TransitionCutBar
            cuts={cuts}
            duration={end}
            selectedCutId={cut?.id}
            onSelectCut={chooseCut}
            hasTransition={(candidate) => transitionAtCut(track, candidate) !== null}
          />
          {cut ? (
            <>
              <div className="grid grid-cols-3 gap-2">
                <CardFrame label="Keiner" isSelected={!current} onClick={() => current && apply(null)}>
                  <Icon name="block" size={24} className="text-muted" />
                </CardFrame>
                {TRANSITION_CATALOGUE.map((entry, index) => {
                  const isCurrent = entry.type === transitionKind(current)
                  return (
                    isTransitionFor(entry, search) && (
                      <TransitionCard
                        key={entry.id}
                        entry={entry}
                        index={index}
                        isSelected={isCurrent}
                        onClick={() => (isCurrent ? apply(null) : choose(cut, entry))}
                      />
                    )
                  )
                })}
              </div>
              {/* Always in sight, and the cards stay where they were clicked. */}
              {current && (
                <div className="sticky -bottom-3 -mx-3 border-line border-t bg-surface-1 px-3 py-2">
                  <TransitionSettings transition={current} onChange={apply} />
                </div>
              )}
            </>
          ) : (
            <EmptyState icon="transitions" message="Kein Schnitt auf dieser Spur">
              <p className="mt-1 text-xs">Übergänge liegen dort, wo ein Clip direkt auf den anderen folgt.</p>
            </EmptyState>
          )}
        </>
      )}
    </CardSection>
  )
}
