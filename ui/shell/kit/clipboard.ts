/** Puts a text on the system clipboard, also where the clipboard interface is missing or refuses. */
export async function copyToClipboard(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    const area = document.createElement('textarea')
    area.value = text
    area.style.cssText = 'position:fixed;left:-9999px;top:0'
    // Inside of the open dialog, or its focus guard takes the selection away.
    const parent = document.activeElement?.closest('[role="dialog"]') ?? document.body
    parent.append(area)
    area.select()
    try {
      document.execCommand('copy')
    } catch {
      // nothing left to try
    }
    area.remove()
  }
}
