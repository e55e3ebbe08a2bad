import type { ShellOptions } from './types'

/** Start switches that make a browser a quiet ground for one application. */
const ALWAYS = [
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-field-trial-config',
  '--disable-infobars',
  // A page says that a touchpad's pinch is its own, and doesn't enlarge the window with half of it out of reach.
  '--blink-settings=viewportEnabled=true,viewportMetaEnabled=true',
  '--disable-popup-blocking',
  '--disable-prompt-on-repost',
  '--disable-quic',
  '--disable-search-engine-choice-screen',
  '--disable-session-crashed-bubble',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  '--accept-lang=de-DE',
  // Work goes on in a window that is minimised or covered.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // What pages keep is on the disk within a second or two, not after minutes: chats, settings, orders under way.
  '--enable-aggressive-domstorage-flushing',
  // Pages may draw their own elements into a canvas, which effects on titles and shapes work on.
  '--enable-blink-features=CanvasDrawElement',
  // Addresses that a page opens reach the user's own browser as they are written: no https in place of http.
  '--disable-features=HttpsUpgrades',
  // A process kept ready for a page that mostly never comes.
  '--disable-features=SpareRendererForSitePerProcess',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AcceptCHFrame,WebUIReloadButton',
]

const FEATURES_OFF = '--disable-features='

/** Of several lists the browser would read the last one alone. */
function joinFeatureLists(switches: string[]): string[] {
  const lists = switches.filter((text) => text.startsWith(FEATURES_OFF))
  const features = lists.map((list) => list.slice(FEATURES_OFF.length)).join(',')
  return [...switches.filter((text) => !lists.includes(text)), FEATURES_OFF + features]
}

export const startSwitches = (options: ShellOptions, firstPage: string, hostRule: string): string[] =>
  joinFeatureLists([
    ...ALWAYS,
    `--app=${firstPage}`,
    `--user-data-dir=${options.profileDir}`,
    `--host-resolver-rules=${hostRule}`,
    '--remote-debugging-pipe',
    ...(options.debugPort ? ['--remote-debugging-port=0'] : []),
    ...(options.headless
      ? [
          '--headless=new',
          // Where nothing is shown there may be no windows of their own, only pages.
          firstPage,
          `--screen-info=${process.env.ZRQ_SCREENS ?? '{1920x1080}'}`,
          '--hide-scrollbars=false',
        ]
      : []),
    ...(options.crashDumpsDir ? ['--enable-crash-reporter'] : []),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(options.switches ?? []),
  ])
