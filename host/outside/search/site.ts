const SITE = /^(www\.|m\.|music\.)?(youtube\.com|youtu\.be)$/

/** Whether a link belongs to the video site that is searched; `ZQ_YOUTUBE_HOST` names a server in its place. */
export function isYoutube(link: string): boolean {
  const url = URL.parse(link)
  return url !== null && (SITE.test(url.hostname) || url.host === process.env.ZQ_YOUTUBE_HOST?.trim())
}
