/*
 * Lists the editor's own sounds, each of which can be heard, dragged to the timeline or inserted
 * by a button. The list calls useOwnSounds once and hands the result to its rows, so they share
 * one record of copies under way. Each row keeps just its own busy state.
 */
import { useState } from 'react'
import { messageOf, searchable, withComma } from '@/common/basics'
import { SFX_LIBRARY, type SfxEntry, sfxMediaItem } from '@/common/sfx'
import { sfxPublicUrl } from '@/making/sfx'
import { IconButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { SoundButton } from '../cards/audioPlayer'
import { useOwnSounds } from './useOwnSounds'

/**
 * A category without an entry here is shown by its raw id.
 */
const SFX_CATEGORY_LABELS: Readonly<Record<string, string>> = {
  whoosh: 'Whoosh',
  impact: 'Impact',
  transition: 'Übergang',
  ui: 'UI',
}

/**
 * A drag runs in two steps that belong together: drag puts the medium into the project at the
 * start, and dropped fetches its file or removes the medium at the end. Without the second, a drag
 * let go elsewhere would leave an unused medium behind.
 */
function Row({ entry, sounds }: { entry: SfxEntry; sounds: ReturnType<typeof useOwnSounds> }) {
  const { nameDe, category, duration } = entry
  const [isBusy, setBusy] = useState(false)
  const add = async () => {
    setBusy(true)
    // The error is caught here, so the line that ends the busy state runs after a failure as well.
    await sounds.add(entry).catch((error) => {
      globalToast.error(`Soundeffekt konnte nicht hinzugefügt werden: ${messageOf(error)}`)
    })
    setBusy(false)
  }
  return (
    <li
      draggable
      title={`${nameDe} — auf die Timeline ziehen`}
      onDragStart={({ dataTransfer }) => sounds.drag(entry, dataTransfer)}
      onDragEnd={() => void sounds.dropped(entry)}
      className="flex min-w-0 cursor-grab items-center gap-1.5 rounded-lg bg-surface-2 p-1.5 hover:ring-1 hover:ring-accent/40"
    >
      <SoundButton sound={sfxMediaItem(entry, sfxPublicUrl(entry))} title={`${nameDe} anhören`} />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-xs">{nameDe}</span>
        <span className="block truncate text-[11px] text-muted">
          {SFX_CATEGORY_LABELS[category] ?? category} · {withComma(duration, 2)} s
        </span>
      </span>
      <IconButton
        icon={isBusy ? 'progress_activity' : 'plus'}
        size="xs"
        disabled={isBusy}
        className={isBusy ? 'animate-spin' : undefined}
        title="An der Abspielposition einfügen"
        aria-label={`${nameDe} zur Timeline hinzufügen`}
        onClick={({ detail }) => detail < 2 && void add()}
      />
    </li>
  )
}

/**
 * Name and search go through the same conversion, so that they are compared in like form. Only the
 * German name counts, not the category.
 */
export const ownSoundsNamed = (search: string) =>
  SFX_LIBRARY.filter(({ nameDe }) => searchable(nameDe).includes(searchable(search.trim())))

/** The editor's own sounds; they need no service. */
export function LocalSoundEffectsList({ entries = SFX_LIBRARY }) {
  const sounds = useOwnSounds()
  return (
    <section aria-labelledby="own-sounds" className="@container">
      <h3 id="own-sounds" className="pb-2 font-medium text-xs">
        Soundeffekte
      </h3>
      <ul className="grid grid-cols-2 gap-2 @max-sm:grid-cols-1">
        {entries.map((entry) => (
          <Row key={entry.id} entry={entry} sounds={sounds} />
        ))}
      </ul>
    </section>
  )
}
