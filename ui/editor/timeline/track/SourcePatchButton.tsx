import type { TimelineTrack } from '@/common/project'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { cx, PlainButton } from '@/ui/shell/kit'
import { sourcePatchOf, togglePatch } from '../sourcePatch'

interface Props {
  track: TimelineTrack
  allTracks: readonly TimelineTrack[]
  /** Tooltips of the track header and of the bar above the tracks. */
  titles: { patched: (label: string) => string; free: (label: string) => string }
  className?: string
}

export function SourcePatchButton({ track, allTracks, titles, className }: Props) {
  const editor = useEditor()
  const patch = sourcePatchOf(track, allTracks)
  const patched = useEditorSelector((state) => patch !== null && state.trackTargets[patch.kind] === track.id)
  if (!patch) return null
  const title = (patched ? titles.patched : titles.free)(patch.label)
  return (
    <PlainButton
      label={title}
      aria-pressed={patched}
      disabled={track.locked}
      onClick={() =>
        // It edits nothing that is seen or heard: what was taken back can still be done again.
        editor.apply(togglePatch(editor.getState().trackTargets, track.id, patch), { apart: true })
      }
      className={cx(
        'h-[18px] min-w-6 shrink-0 rounded px-1 font-mono text-[11px] font-semibold disabled:cursor-not-allowed disabled:opacity-40',
        patched ? 'bg-accent text-on-accent' : 'bg-surface-3 text-muted hover:text-text',
        className,
      )}
    >
      {patch.label}
    </PlainButton>
  )
}
