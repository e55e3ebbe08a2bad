import { SCRIPT_LANGUAGES } from '@/common/speech'
import type { Store } from '@/common/store'
import { MenuButton } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

export const germanName = (id: string): string =>
  new Intl.DisplayNames('de', { type: 'language' }).of(id) ?? id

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
