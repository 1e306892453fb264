/** What the stories use of the service: the whole of it, and its records, against which rules hold what people see. */
export { Service } from '../../../service/service'
export * as danmu from '../../../service/areas/danmu/danmu'
export * as lessons from '../../../service/areas/lessons/lessons'
export * as posts from '../../../service/areas/posts/posts'
export * as presentations from '../../../service/areas/presentations/presentations'
export * as problems from '../../../service/areas/problems/problems'
export * as show from '../../../service/areas/presentations/show'
export * as schemes from '../../../service/areas/director-schemes/schemes'
