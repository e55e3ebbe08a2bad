/*
 * Lists the fields for service keys and, in the desktop app, the settings of the editing backend.
 * Rows with a service get a key field, the others a plain text field, and both save through the
 * same function, which picks the place of storage.
 */
import { lazy, Suspense, useState } from 'react'
import { hasKey, keyStatus, removeApiKey, setApiKey } from '@/making/world/proxy'
import { platformBridge } from '@/ui/shell/bridge'
import { useStoreSelector } from '@/ui/shell/store'
import { KeyField } from './KeyField'
import { SERVICE_KEY_ROWS, type ServiceKeyRow } from './serviceKeys'
import { ValueField } from './ValueField'

// It knows the editing backend, which the first page can do without.
const DuzBackendSection = lazy(async () => ({
  default: (await import('./DuzBackendSection')).DuzBackendSection,
}))

const { isDesktop } = platformBridge.env

/**
 * In the desktop app, keys of a service go through the key functions; everything else goes to
 * localStorage under the row's id. An empty value removes the entry in both places.
 */
async function store({ id, service }: ServiceKeyRow, value: string) {
  if (service && isDesktop) return value ? setApiKey(service, value) : removeApiKey(service)
  if (value) localStorage.setItem(id, value)
  else localStorage.removeItem(id)
}

export function ServiceKeysSection() {
  // React does not notice writes to localStorage, so a counter forces the new drawing after each
  // save.
  const [, redraw] = useState(0)
  useStoreSelector(keyStatus)
  return (
    <>
      <p className="mb-2 text-xs text-muted">
        Schlüssel liegen verschlüsselt auf diesem Computer und gehen nur an ihren Dienst.
      </p>
      {SERVICE_KEY_ROWS.map((row) => {
        const stored = localStorage.getItem(row.id) ?? ''
        const onSave = async (value: string) => {
          await store(row, value)
          redraw((count) => count + 1)
        }
        // A name is no secret, and a slip in it has to be seen.
        if (!row.service) return <ValueField key={row.id} {...row} value={stored} onSave={onSave} />
        // In the desktop app the field learns only whether a key is set, not its text; in the
        // browser it also gets the stored text.
        const kept = isDesktop ? { isSet: hasKey(row.service) } : { isSet: stored !== '', initial: stored }
        return <KeyField key={row.id} {...row} {...kept} onSave={onSave} />
      })}
      {isDesktop && (
        <Suspense>
          <DuzBackendSection />
        </Suspense>
      )}
    </>
  )
}
