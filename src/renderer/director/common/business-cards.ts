import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { BusinessCardPair, DirectorMember } from '@/shared/records/director'
import { sameId, type Id } from '@/shared/records/id'
import { useStore, type ReadOnly } from '@/store'
import { logged } from './programs-mixin'

/** Fetches and caches a member's card. Returns undefined if there is none or the request fails. */
async function fetchBusinessCard(
  liveCasterId: number,
  { identityId, name, avatar }: ReadOnly<DirectorMember>,
): Promise<BusinessCardPair | undefined> {
  const call = callService('GET', API.director.get_business_card, { liveCasterId, identityId })
  const { data } = await logged('getBusinessCard:', call)
  if (!data?.length) return undefined
  const entry = (language: string) => data.find(card => card.language === language)
  const zh = entry('zh') ?? { name }
  const card = { identityId, zh: { ...zh, avatar: zh.avatar || avatar }, en: entry('en') ?? { name: '' } }
  useStore().dispatch('director/addBusinessCard', card)
  return card
}

/** The card as the service has it, else as this window knows it, else only the name. */
export const cardFor = async (liveCasterId: number, member: ReadOnly<DirectorMember>) =>
  (await fetchBusinessCard(liveCasterId, member)) ??
  getBusinessCardFromLocal(member.identityId) ??
  cardOfMember(member)

/** A member without a card stands in for one, so that only the name is filled in. */
const cardOfMember = ({ identityId, name, avatar }: ReadOnly<DirectorMember>): BusinessCardPair => ({
  identityId,
  zh: { name, avatar },
  en: { name, avatar },
})

/** The first card of this person that the window has fetched or saved. */
export const getBusinessCardFromLocal = (identityId: Id): ReadOnly<BusinessCardPair> | undefined =>
  useStore().state.director.businessCards.find(card => sameId(card.identityId, identityId))
