/*
 * Empties the app's caches on request and, below that, shows the switches for local engines. The
 * button's label doubles as the report: it tells success or failure for three seconds, then offers
 * the action again.
 */
import { useState } from 'react'
import { messageOf } from '@/common/basics'
import { Button, ErrorBanner, useTask } from '@/ui/shell/kit'
import { LocalEnginesSection } from './LocalEnginesSection'
import { SettingRow } from './rows'

const CACHE_KEYS = ['cache_', 'thumb_', 'waveform_', 'proxy_']

async function clearCache() {
  // The Cache API is missing outside secure contexts, so it is looked for first.
  if ('caches' in globalThis) await Promise.all((await caches.keys()).map((name) => caches.delete(name)))
  // Object.keys gives a finished list, so removing entries during the loop skips none.
  for (const key of Object.keys(localStorage))
    if (CACHE_KEYS.some((start) => key.startsWith(start))) localStorage.removeItem(key)
  // Without the desktop bridge there is no answer, which counts as success; a refusal is thrown so
  // that the task reports it.
  const answer = await globalThis.desktopApi?.cache.clear()
  if (answer && !answer.success) throw new Error(answer.error)
}

function explain(error: unknown) {
  console.error('Cache clear failed:', error)
  return messageOf(error)
}

export function PerformanceSection() {
  const { busy, error, run } = useTask(explain)
  const [label, setLabel] = useState('Leeren')
  const clear = async () => {
    setLabel((await run(clearCache)) ? 'Geleert' : 'Fehlgeschlagen')
    // The third argument is what setTimeout passes to setLabel.
    setTimeout(setLabel, 3000, 'Leeren')
  }
  return (
    <>
      <SettingRow
        label="Zwischenspeicher"
        description="Vorschaubilder und Töne, die du heute nicht gebraucht hast. Sie entstehen bei Bedarf neu."
      >
        <Button variant="secondary" loading={busy} onClick={clear}>
          {busy ? 'Wird geleert…' : label}
        </Button>
      </SettingRow>
      <ErrorBanner error={error} />
      <LocalEnginesSection />
    </>
  )
}
