import { germanName, SCRIPT_LANGUAGES } from '@/common/speech'
import type { Store } from '@/common/store'
import { MenuButton } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

export function LanguageChoice({ title, store }: { title: string; store: Store<string> }) {
  const chosen = useStoreSelector(store)
  return (
    <MenuButton
      icon="translate"
      size="xs"
      title={`${title}: ${germanName(chosen)}`}
      entries={SCRIPT_LANGUAGES.map(({ id }) => ({
        label: germanName(id),
        checked: id === chosen,
        onSelect: () => store.set(id),
      }))}
    />
  )
}
