import type { FoundPhoto } from './archive'
import { type FetchBytes, fetchJson, withQuery } from './fetch'
import { namesMatch } from './names'

const OFF_SEARCH = 'https://world.openfoodfacts.org/cgi/search.pl'

interface Product {
  product_name?: string
  brands?: string
  image_front_url?: string
}

/** What can only be a food or drink itself. */
const PRODUCT =
  /(?<!\p{L})(foods?|drinks?|beverages?|snacks?|beers?|sodas?|cereals?|noodles|pasta|biscuits?|cookies?|(candy|chocolate) bars?|Bier|Kekse?|Nudeln)(?!\p{L})|confection|lebensmittel|nahrungsmittel|getränk|limonade|schokoriegel|süßware|süßigkeit/iu
/** A planet may have ice, too, and a car the colour of chocolate. */
const INGREDIENT =
  /(?<!\p{L})(wines?|juices?|coffees?|teas?|milk|cheeses?|breads?|sauces?|ice cream|cand(y|ies)|sweets|Wein|Tee|Saft|Käse|Brot|Milch|Eis|Soßen?)(?!\p{L})|chocolate|schokolade|kaffee/iu

/**
 * Only foods and drinks are looked for among products: many a planet or person shares a brand's name. `article` says
 * what it is.
 */
export const isFood = (article = '', look = ''): boolean =>
  PRODUCT.test(article) || INGREDIENT.test(article) || PRODUCT.test(look)

/** The front of a food or drink, by its brand or name. */
export async function lookupOpenFoodFacts(
  name: string,
  { fetchBytes }: { fetchBytes: FetchBytes },
): Promise<FoundPhoto | null> {
  const query = {
    search_terms: name,
    search_simple: 1,
    action: 'process',
    json: 1,
    page_size: 8,
    fields: 'product_name,brands,image_front_url,image_url',
  }
  const answer = await fetchJson<{ products?: Product[] }>(fetchBytes, withQuery(OFF_SEARCH, query))
  const found = (answer?.products ?? []).find(
    ({ image_front_url, brands = '', product_name = '' }) =>
      image_front_url && (namesMatch(name, brands) || namesMatch(name, product_name)),
  )
  if (!found) return null
  const url = found.image_front_url!
  return {
    url: url.replace(/\.\d+\.jpg$/, '.full.jpg'),
    fallbackUrl: url,
    source: 'openfoodfacts.org',
    credit: `Open Food Facts — ${found.product_name || name}`,
    mimeType: 'image/jpeg',
  }
}
