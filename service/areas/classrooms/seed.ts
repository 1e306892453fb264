/*
 * Fills a world with courses, classrooms, members and teams. The people must be in the world
 * first, because students are picked from it by occupation and position, and teachers by name.
 * Each subject function creates its courses and passes them to the local classroom helper, which
 * builds the member map, stores the classroom and then derives its teams. Invite codes are fixed
 * here instead of random, so that classroomByCode can find a classroom again.
 */
import { Roles } from '@/shared/constants'
import type { Chapter } from '@/shared/records/course'
import type { World } from '../../core/world'
import { Occupation, type Person } from '../people/people'
import { personNamed } from '../people/seed'
import { addClassroom, addCourse, type Classroom, type Course, type Group } from './classrooms'

/** Everybody in a classroom except its teacher, who is the course's owner. */
interface Members {
  /**
   * A person named in more than one of these lists ends up with the role of the last one, in the
   * order collaborators, students, auditors.
   */
  collaborators?: Person[]
  students?: Person[]
  auditors?: Person[]
}

/**
 * Chapter names map to their sections, separated by single spaces. A section name therefore can't
 * contain a space itself.
 */
const calculusOutline = {
  函数与极限: '映射与函数 数列的极限 函数的极限 无穷小与无穷大 极限运算法则 两个重要极限 函数的连续性',
  导数与微分: '导数概念 求导法则 高阶导数 隐函数的导数 函数的微分',
  微分中值定理: '罗尔定理与拉格朗日中值定理 洛必达法则 泰勒公式 曲线的凹凸性 函数图形的描绘',
  不定积分: '原函数与不定积分 换元积分法 分部积分法 有理函数的积分',
  定积分: '定积分的概念 微积分基本公式 反常积分',
  微分方程: '可分离变量的方程 齐次方程 一阶线性方程',
}

export function seedClassrooms(world: World): void {
  // Keeps the order of world.people, on which the slices below depend: slice(0, 45) and slice(40,
  // 64) share the five students at positions 40 to 44.
  const students = [...world.people.values()].filter(({ occupation }) => occupation === Occupation.STUDENT)
  seedMathematics(world, students)
  seedPhysics(world, students)
  seedEnglish(world, students)
  seedPastCourses(world)
}

/** A seeded classroom, for the seeds of other areas and for tests. */
export function classroomByCode(world: World, inviteCode: string): Classroom {
  // Classrooms are keyed by id, so this scans them all and takes the first match. A repeated code
  // would hide the later classroom.
  const classroom = [...world.classrooms.values()].find(one => one.inviteCode === inviteCode)
  // Throwing here makes a mistyped code fail at the lookup, not later on an undefined classroom.
  if (!classroom) throw new Error(`No classroom has the code ${inviteCode}`)
  return classroom
}

function seedMathematics(world: World, students: Person[]): void {
  const collaborators = [personNamed(world, '陈志远')]
  const calculus = course(world, '林晓燕', '高等数学', { chapters: chapters(world, calculusOutline) })
  classroom(world, calculus, '2024级1班', 'GSMA01', { collaborators, students: students.slice(0, 45) })
  classroom(world, calculus, '2024级2班', 'GSMA02', { students: students.slice(40, 64) })
  classroom(world, calculus, '2024级3班', 'GSMA03', { students })

  const algebra = course(world, '林晓燕', '线性代数')
  classroom(world, algebra, '数据科学班', 'XXDS01', { collaborators, students: students.slice(20, 70) })
  // The limit replaces addClassroom's default of 500, and the explicit 0 means a permission with
  // no lessons left, unlike a field that is absent.
  classroom(world, algebra, '全校公开课', 'XXGK01', { students, limit: 3000, permittedLessons: 0 })
}

function seedPhysics(world: World, students: Person[]): void {
  const collaborators = [personNamed(world, '赵敏')]
  const physics = course(world, '陈志远', '大学物理')
  classroom(world, physics, '物理实验班', 'DXWL01', { collaborators, students: students.slice(0, 45) })
  const auditors = [personNamed(world, '李沐阳')]
  classroom(world, physics, '夜校班', 'DXWL02', { students: students.slice(40, 64), auditors })
  // From position 60 to the end, so students 60 to 63 are in this class and in the one above.
  classroom(world, physics, '夜校班（克隆）', 'DXWL03', { students: students.slice(60), clone: true })
  classroom(world, physics, '重修班', 'DXWL04', { collaborators, students: students.slice(0, 12) })
}

function seedEnglish(world: World, everybody: Person[]): void {
  const students = everybody.slice(60)
  // These two teach in the physics course but are students here, which gives one person different
  // roles in different classrooms.
  const colleagues = ['赵敏', '陈志远'].map(name => personNamed(world, name))
  const writing = course(world, 'Emma Clarke', 'Academic English Writing')
  classroom(world, writing, 'Autumn term, group A', 'AEWA01', { students: [...colleagues, ...students] })
  classroom(world, writing, 'Reading circle', 'AEWE01', { students: [...colleagues, ...students] })
  // Classrooms that refuse newcomers, each for its own reason.
  classroom(world, writing, 'Staff seminar', 'AEWB01', { joining: 'school' })
  // With at least 66 student accounts the slice holds six people, so the limit is already reached.
  classroom(world, writing, 'Tutorial', 'AEWC01', { students: students.slice(0, 6), limit: 6 })
  classroom(world, writing, 'Exam preparation', 'AEWD01', { students, joining: 'nobody' })
}

/** What 林晓燕 has taught over the years: lists long enough to be searched. */
function seedPastCourses(world: World): void {
  const statistics = course(world, '林晓燕', '概率论与数理统计')
  for (let n = 1; n <= 14; n++)
    classroom(world, statistics, `计算机${n}班`, `GLTJ${String(n).padStart(2, '0')}`)
  // The explicit 0 overrides the university id that the course helper fills in, which makes this a
  // course outside the register.
  classroom(world, course(world, '林晓燕', '数学建模社团', { universityId: 0 }), '周末班', 'SXJM01')
  const others = ['离散数学', '数值分析', '复变函数与积分变换', 'Calculus (taught in English)']
  const archived = ['高等数学（2023年）', '高等数学（2022年）', '线性代数（2023年）']
  // The index runs on across both lists, giving LXYK01 to LXYK07. The 0 is literal, so a tenth
  // name would yield LXYK010.
  for (const [n, name] of [...others, ...archived].entries()) {
    classroom(
      world,
      course(world, '林晓燕', name, { archived: archived.includes(name) }),
      '1班',
      `LXYK0${n + 1}`,
    )
  }
  // Has no classroom, yet coursesOf still lists it, because its owner is the person asking.
  course(world, '林晓燕', '数学实验')
}

/** Adds a course from the university's register. */
function course(world: World, owner: string, name: string, rest: Partial<Course> = {}): Course {
  // The rest is spread last so that a caller can replace the university id.
  return addCourse(world, name, personNamed(world, owner), { universityId: world.university.id, ...rest })
}

function classroom(
  world: World,
  parent: Course,
  name: string,
  inviteCode: string,
  { collaborators = [], students = [], auditors = [], ...rest }: Members & Partial<Classroom> = {},
): void {
  // Later calls of set replace earlier roles, so an owner who is also listed below would lose the
  // teacher role.
  const members = new Map<number, Roles>([[parent.ownerId, Roles.TEACHER]])
  for (const { id } of collaborators) members.set(id, Roles.COLLABORATOR)
  for (const { id } of students) members.set(id, Roles.STUDENT)
  for (const { id } of auditors) members.set(id, Roles.AUDITORS)
  const added = addClassroom(world, parent, name, members, { inviteCode, ...rest })
  // Teams need the finished member map, so they are added after the classroom is stored, replacing
  // its empty list.
  added.groups = groupsOf(world, added)
}

function chapters(world: World, outline: Record<string, string>): Chapter[] {
  // Chapters and sections draw their ids from the same world counter, each chapter before its own
  // sections.
  return Object.entries(outline).map(([name, sections]) => ({
    id: world.newId(),
    name,
    section_leaf_list: sections.split(' ').map(section => ({ id: world.newId(), name: section })),
  }))
}

/** The students of a class in teams of five and of three, and a grouping that is still forming. */
function groupsOf(world: World, classroom: Classroom): Group[] {
  const ids = [...classroom.members].filter(([, role]) => role === Roles.STUDENT).map(([id]) => id)
  // Without students there are no groupings at all, not even the one still forming.
  if (ids.length === 0) return []
  // Rounding up keeps the remainder as a smaller last team: 12 students in fives give teams of 5,
  // 5 and 2, and in threes four full teams.
  const teamsOf = (size: number) =>
    Array.from({ length: Math.ceil(ids.length / size) }, (_none, n) => ({
      id: world.newId(),
      name: `第${n + 1}组`,
      members: ids.slice(n * size, (n + 1) * size),
    }))
  return [
    { id: world.newId(), name: '课堂讨论', teams: teamsOf(5) },
    { id: world.newId(), name: '实验小组', teams: teamsOf(3) },
    { id: world.newId(), name: '期末项目', teams: [], active: true },
  ]
}
