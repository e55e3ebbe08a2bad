/** A look with its effects in the service's words. */
const style = (id: string, label: string, description: string, effects = '') => ({
  id,
  label,
  description,
  effects: effects ? effects.split(' ') : [],
})

/**
 * The effects are written as one string and split at spaces, so 'grayscale contrast:25' becomes
 * ['grayscale', 'contrast:25']. A space inside a single effect would tear it in two. The order in
 * the string is the order in the list.
 */
export const THUMBNAIL_STYLES = [
  style('clean', 'Sauber', 'Bestes Frame, keine Effekte'),
  style('vivid', 'Lebendig', 'Erhoehte Saettigung und Kontrast', 'saturation:30 contrast:20 brightness:10'),
  style('cinematic', 'Cinematic', 'Filmischer Look mit Vignette', 'saturation:-10 contrast:15 vignette:40'),
  style('warm', 'Warm', 'Warme Toene, sanfter Kontrast', 'warming_filter:20 contrast:10 brightness:5'),
  style('cool', 'Kalt', 'Kuehle blaue Toene', 'blue:20 contrast:15 brightness:-5'),
  style('bw', 'Schwarz-Weiss', 'Klassischer Monochrom-Look', 'grayscale contrast:25'),
  style(
    'dramatic',
    'Dramatisch',
    'Starker Kontrast, dunkle Schatten',
    'contrast:40 brightness:-15 saturation:15',
  ),
  style('vintage', 'Vintage', 'Retro-Film-Aesthetik', 'sepia:40 contrast:10 vignette:30'),
  style('hdr', 'HDR', 'High Dynamic Range Effekt', 'contrast:30 saturation:20 brightness:10 sharpen:100'),
  style('matte', 'Matt', 'Aufgehellte Schatten, weich', 'brightness:15 contrast:-10 saturation:-15'),
]

/**
 * The label repeats width and height as text, so a changed size must be changed in both places.
 * The const assertion makes the entries read-only and keeps each id a literal type. Shapes range
 * from wide (1280 by 720 is 16:9) through square to tall (1080 by 1920 is 9:16).
 */
export const THUMBNAIL_SIZES = [
  { id: 'youtube', label: 'YouTube (1280x720)', width: 1280, height: 720 },
  { id: 'instagram', label: 'Instagram (1080x1080)', width: 1080, height: 1080 },
  { id: 'tiktok', label: 'TikTok (1080x1920)', width: 1080, height: 1920 },
  { id: 'twitter', label: 'Twitter/X (1200x675)', width: 1200, height: 675 },
  { id: 'facebook', label: 'Facebook (1200x630)', width: 1200, height: 630 },
  { id: 'pinterest', label: 'Pinterest (1000x1500)', width: 1000, height: 1500 },
] as const
