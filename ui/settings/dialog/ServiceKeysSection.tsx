import { lazy, Suspense, useState } from 'react'
import { hasKey, keyStatus, removeApiKey, setApiKey } from '@/making/world/proxy'
import { platformBridge } from '@/ui/shell/bridge'
import { useStoreSelector } from '@/ui/shell/store'
import { KeyField } from './KeyField'
import { SERVICE_KEY_ROWS, type ServiceKeyRow } from './serviceKeys'

// It knows the editing backend, which the first page can do without.
const DuzBackendSection = lazy(async () => ({
  default: (await import('./DuzBackendSection')).DuzBackendSection,
}))

const { isDesktop } = platformBridge.env

async function store({ id, service }: ServiceKeyRow, value: string) {
  if (service && isDesktop) {
    await (value ? setApiKey(service, value) : removeApiKey(service))
    return
  }
  if (value) localStorage.setItem(id, value)
  else localStorage.removeItem(id)
}

export function ServiceKeysSection() {
  const [, redraw] = useState(0)
  useStoreSelector(keyStatus)
  return (
    <>
      <p className="mb-2 text-xs text-muted">
        Schlüssel liegen verschlüsselt auf diesem Computer und gehen nur an ihren Dienst.
      </p>
      {SERVICE_KEY_ROWS.map((row) => {
        const inHost = Boolean(row.service && isDesktop)
        const stored = inHost ? undefined : (localStorage.getItem(row.id) ?? '')
        return (
          <KeyField
            key={row.id}
            {...row}
            isSet={inHost ? hasKey(row.service!) : Boolean(stored)}
            initial={stored}
            onSave={async (value) => {
              await store(row, value)
              redraw((count) => count + 1)
            }}
          />
        )
      })}
      {isDesktop && (
        <Suspense>
          <DuzBackendSection />
        </Suspense>
      )}
    </>
  )
}
