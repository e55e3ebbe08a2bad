import { isTrackSolo } from '@/common/audio'
import type { EditorState } from '@/common/project'
import { Icon } from '@/ui/shell/kit'

/** The tracks that alone are heard in the film. */
export function soloInWords({ tracks, trackControls }: EditorState): string | null {
  const names = tracks.filter((track) => isTrackSolo(track, trackControls)).map(({ name }) => `„${name}“`)
  return names.length > 0 ? `Wegen „Solo“ ist im Film nur der Ton von ${names.join(', ')} zu hören.` : null
}

/** What is to be known of a film before it is made. */
export const Hints = ({ of: hints }: { of: readonly (string | null)[] }) =>
  hints.map(
    (hint) =>
      hint && (
        <p key={hint} className="flex items-center gap-2 rounded-lg border border-line p-3 text-xs">
          <Icon name="content_cut" size={16} className="shrink-0 text-muted" />
          {hint}
        </p>
      ),
  )
