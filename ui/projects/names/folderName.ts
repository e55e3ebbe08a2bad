/**
 * Each run of reserved characters becomes one hyphen: "A: B/C??" gives "A- B-C-".
 */
export const folderName = (text: string): string =>
  text
    .replace(/[<>:"/\\|?*]+/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
