/*
 * Brings the application up. startPage does the set-up that concerns the whole page and returns a
 * function that renders a screen into the root element; startApplication calls it with the
 * application inside an error boundary. Keys and fonts load in the background meanwhile.
 */
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { mayFail } from '@/common/basics'
import { takeOverDuzCredentials } from '@/making/editing-backend'
import { initKeyStatus, takeOverBrowserKeys } from '@/making/world/proxy'
import { AuthGate, AuthProvider, watchAuthApiBaseUrl } from '@/ui/shell/account'
import { ensureBundledFontFaces } from '@/ui/shell/fonts'
import { leaveKeysToComposition, playOneAtATime } from '@/ui/shell/kit'
import { App } from './App'
import { followAppearance } from './appearance'
import { BUILD_ID, LOADED_AT } from './buildId'
import { ErrorBoundary } from './ErrorBoundary'
import { reportFailures } from './failures'
import { installFullscreenGuard } from './fullscreenGuard'
import { startHeartbeat } from './heartbeat'
import { keepWriting } from './keepWriting'
import { letCaretRest } from './restingCaret'
import { keepSecondPress } from './secondPress'
import { lendPage } from './world'

async function loadKeyStatus() {
  await mayFail('[App] Failed to load API key status:', async () => {
    // Counts the services whose status is truthy: two set and one not gives 2.
    const count = Object.values(await initKeyStatus()).filter(Boolean).length
    console.log(`[App] API key status loaded: ${count} service(s) configured`)
    // Both take-overs wait for the key status and run one after the other.
    await takeOverBrowserKeys()
    await takeOverDuzCredentials()
  })
}

const AppRoot = () => (
  <AuthProvider>
    <AuthGate>
      <App />
    </AuthGate>
  </AuthProvider>
)

/** Everything that a page of the application does before its first screen. */
function startPage(): (screen: ReactNode) => void {
  console.log('[boot] build id:', BUILD_ID, '· loaded', LOADED_AT)
  lendPage()
  startHeartbeat()
  watchAuthApiBaseUrl()
  // Not awaited, so the first screen doesn't wait for the keys.
  void loadKeyStatus()
  // An error thrown during the start before this line gets no message.
  reportFailures()
  void ensureBundledFontFaces()
  installFullscreenGuard()
  letCaretRest()
  keepWriting()
  keepSecondPress()
  playOneAtATime()
  leaveKeysToComposition()
  // The HTML page must hold this element; createRoot throws without it.
  const root = createRoot(document.getElementById('root')!)
  return (screen) => root.render(screen)
}

export function startApplication(): void {
  document.documentElement.classList.add('zq-ui')
  // Runs before the first render, so the first screen already has the user's settings.
  followAppearance()
  startPage()(
    <ErrorBoundary>
      <AppRoot />
    </ErrorBoundary>,
  )
}
