export interface Endpoints {
  /** A one-time token that signs the browser in. */
  'GET /v/course_meta/get_sso_token': { reply: { token: string } | null }
  'GET /help_center/questions': {
    request: { page: number; per_page: number; offset: number; category_id: number; order: 'asc' | 'desc' }
    reply: { questions?: HelpQuestion[] } | null
  }
}

export interface HelpQuestion {
  id: number
  category_id: number
  title: string
}
