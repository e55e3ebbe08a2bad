import type { SavedItem, SavedKind } from '@/making/chat/saved'
import { EmptyState, Icon } from '@/ui/shell/kit'
import { SavedItemCard } from './SavedItemCard'
import { useSavedItems } from './useSaved'

const SAVED_SECTIONS: readonly { title: string; icon: string; kinds: readonly SavedKind[] }[] = [
  { title: 'Schnittstile', icon: 'palette', kinds: ['editing_style'] },
  { title: 'Schnittpläne', icon: 'edit_note', kinds: ['editing_plan'] },
  { title: 'Analysen', icon: 'visibility', kinds: ['reference_analysis', 'target_analysis'] },
]
const EMPTY =
  'Hier landen Analysen und Schnittpläne, die du im Pro-Chat speicherst — jeweils zusammen mit ihrem Video. Unter jeder Analyse und jedem Schnittplan im Pro-Chat steht dafür „speichern“. Später kannst du sie statt eines Videos im Pro-Modus wählen; dann wird nichts neu analysiert.'

interface SavedLibraryViewProps {
  onUse: (item: SavedItem) => void
  onOpenProject: (path: string) => void
}

/** Everything that was kept from runs, on a page of its own. */
export function SavedLibraryView({ onUse, onOpenProject }: SavedLibraryViewProps) {
  const items = useSavedItems()
  return (
    <div className="flex min-h-full flex-col gap-6 p-6">
      <h1 className="text-xl font-bold">Gespeichert</h1>
      {!items && <p className="text-muted">Lädt…</p>}
      {items?.length === 0 && <EmptyState icon="bookmarks" message={EMPTY} className="m-auto max-w-140" />}
      {SAVED_SECTIONS.map(({ title, icon, kinds }) => {
        const own = items?.filter(({ kind }) => kinds.includes(kind)) ?? []
        if (own.length === 0) return null
        return (
          <section key={title} aria-label={title} className="flex flex-col gap-3">
            <h2 className="flex items-center gap-2 text-sm font-semibold">
              <Icon name={icon} className="text-accent" />
              {title}
            </h2>
            <div className="grid grid-cols-[repeat(auto-fill,minmax(280px,1fr))] gap-4">
              {own.map((item) => (
                <SavedItemCard key={item.id} item={item} onUse={onUse} onOpenProject={onOpenProject} />
              ))}
            </div>
          </section>
        )
      })}
    </div>
  )
}
