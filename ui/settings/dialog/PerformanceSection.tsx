import { useState } from 'react'
import { messageOf } from '@/common/basics'
import { Button, ErrorBanner } from '@/ui/shell/kit'
import { LocalEnginesSection } from './LocalEnginesSection'
import { SettingRow } from './rows'

const CACHE_KEYS = ['cache_', 'thumb_', 'waveform_', 'proxy_']

async function clearCache() {
  if ('caches' in globalThis) await Promise.all((await caches.keys()).map((name) => caches.delete(name)))
  for (const key of Object.keys(localStorage))
    if (CACHE_KEYS.some((start) => key.startsWith(start))) localStorage.removeItem(key)
  const answer = await globalThis.desktopApi?.cache.clear()
  if (answer && !answer.success) throw new Error(answer.error)
}

type ClearState = 'idle' | 'clearing' | 'cleared' | 'failed'

const LABELS: Record<ClearState, string> = {
  idle: 'Leeren',
  clearing: 'Wird geleert…',
  cleared: 'Geleert',
  failed: 'Fehlgeschlagen',
}

export function PerformanceSection() {
  const [state, setState] = useState<ClearState>('idle')
  const [failure, setFailure] = useState('')
  const clear = async () => {
    setFailure('')
    setState('clearing')
    try {
      await clearCache()
      setState('cleared')
    } catch (error) {
      console.error('Cache clear failed:', error)
      setFailure(messageOf(error))
      setState('failed')
    }
    setTimeout(setState, 3000, 'idle')
  }
  return (
    <>
      <SettingRow
        label="Zwischenspeicher"
        description="Vorschaubilder und berechnete Frames. Sie entstehen bei Bedarf neu."
      >
        <Button variant="secondary" loading={state === 'clearing'} onClick={clear}>
          {LABELS[state]}
        </Button>
      </SettingRow>
      <ErrorBanner error={failure} />
      <LocalEnginesSection />
    </>
  )
}
