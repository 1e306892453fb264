import { call } from './embedded'
import { language } from './phone/texts'

/** For pages inside the client: the signed-in user's language, which need not be the browser's. */
export async function adoptUserLanguage(): Promise<void> {
  const config = await call<{ language: string }>('/api/v3/user/language-config').catch(() => undefined)
  if (config) language.value = config.language === 'en' ? 'en' : 'zh'
}
