/*
 * Builds the sample data of one edition in memory. `seedWorld` goes from people to courses,
 * classrooms, lessons and reservations, because each step refers to records made before it, and
 * ends with system messages and agents. Its local helpers fill in complete records and spread a
 * trailing `rest` last, so a call names only what differs from the defaults. They share `world`
 * and its id counter: a record added in the middle shifts the ids handed out after it. Times are
 * offsets from the one `now`.
 */
import { Roles } from '@/shared/constants'
import type { Chapter } from '@/shared/records/course'
import { addClassroom, addCourse, type Classroom, type Course, type Group } from './classrooms'
import type { Lesson } from './lessons'
import { Occupation, type Person } from './people'
import type { Reservation } from './reservations'
import { defaultSettings } from './settings'
import { emptySignIn } from './sign-in'
import { firstId, type World } from './world'

/** Everybody's password. */
export const password = 'lumora2026'

/**
 * Split at single spaces, so each row but the last needs its trailing space: without it the last
 * name of a row and the first of the next would become one person.
 */
const chineseStudents =
  '王梓涵 李沐阳 张雨桐 刘子墨 陈思远 杨若曦 赵一诺 黄俊熙 周语嫣 吴昊天 徐欣怡 孙浩宇 胡诗涵 朱宇轩 高梦琪 林嘉懿 ' +
  '何雨泽 郭婉清 马天佑 罗芷若 梁景行 宋知夏 郑明轩 谢安然 韩子谦 唐可欣 冯乐天 于佳宁 董承志 萧沐晴 程书瑶 曹文博 ' +
  '袁静姝 邓奕辰 许清越 傅以宁 沈星河 曾晓彤 彭修远 吕思齐 苏念真 卢俊杰 蒋月华 蔡明哲 贾雅雯 丁一鸣 魏子衿 薛映雪 ' +
  '叶知秋 阎立行 余舒窈 潘启明 杜若兰 戴嘉树 夏初晴 钟离昧 汪若水 田园园 任逍遥 姜紫萱 范仲谦 方思锐 石磊 姚望舒'
/**
 * Separated by commas, because these names contain spaces themselves.
 */
const englishStudents =
  'Oliver Hughes,Amelia Wright,Noah Bennett,Isla Morgan,Ethan Brooks,Sofia Rossi,Lucas Meyer,Hannah Schmidt,' +
  'Mateo Garcia,Chloe Dubois,Liam Murphy,Aisha Rahman,Daniel Kim,Yuki Tanaka,Priya Nair,Jonas Lindberg'

/**
 * The order matters: classes are cut from this list by position. Positions 0 to 63 are the Chinese
 * names, 64 to 79 the English ones.
 */
const studentNames = [...chineseStudents.split(' '), ...englishStudents.split(',')]

const minute = 60_000
const week = 7 * 24 * 60 * minute

/**
 * The school as it is at every start: four teachers, eighty students, lessons that run and lessons that are
 * coming. Ids differ between editions, so whatever strays from one into another is not found there.
 */
export function seedWorld(edition: number, host: string, now = Date.now()): World {
  // The university takes the first id itself, and `newId` adds one before it returns. In edition 1
  // the university is 10001000 and the first person 10001001.
  let lastId = firstId(edition)
  const world: World = {
    edition,
    host,
    university: { id: firstId(edition), name: '云岭大学' },
    people: new Map(),
    courses: new Map(),
    classrooms: new Map(),
    lessons: new Map(),
    reservations: new Map(),
    systemMessages: [],
    agents: [],
    signIn: emptySignIn(),
    newId: () => ++lastId,
  }

  const addPerson = (name: string, rest: Partial<Person> = {}): Person => {
    // Read before the person is added, so it counts from 0. The five teachers come first, hence
    // the first student has n = 5 and the school number 20241005. The sum keeps four digits up to
    // n = 8999.
    const n = world.people.size
    const id = world.newId()
    const person: Person = {
      id,
      identityId: id + 5_000_000,
      name,
      avatar: `https://${host}/portraits/${id}.svg`,
      occupation: Occupation.STUDENT,
      schoolNumber: `2024${String(1000 + n)}`,
      phone: `1390000${String(1000 + n)}`,
      email: `s${1000 + n}@yunling.test`,
      password,
      bound: true,
      settings: defaultSettings(),
      language: 'zh-cn',
      ...rest,
    }
    world.people.set(id, person)
    return person
  }
  // The school number comes from the end of the phone number: one that ends in 0001 gives T0001.
  // `note` says what the account is good for.
  const addTeacher = (name: string, phone: string, email: string, note: string, rest: Partial<Person> = {}) =>
    addPerson(name, {
      occupation: Occupation.TEACHER,
      schoolNumber: `T${phone.slice(-4)}`,
      phone,
      email,
      note,
      ...rest,
    })

  const lin = addTeacher('林晓燕', '13800000001', 'lin@yunling.test', 'courses, lessons and a full week')
  const chen = addTeacher(
    '陈志远',
    '13800000002',
    'chen@yunling.test',
    'clone classroom, lessons of older clients',
  )
  const emma = addTeacher('Emma Clarke', '13800000003', 'emma@yunling.test', 'teaches in English', {
    language: 'en',
  })
  // Neither this account nor the next is kept in a variable: no course, lesson or agent below
  // refers to them, which is what keeps this one empty.
  addTeacher('周启航', '13800000004', 'zhou@yunling.test', 'an empty account')
  addTeacher('许文静', '13800000005', 'xu@yunling.test', 'has to verify her school identity first', {
    bound: false,
  })
  const students = studentNames.map(name => addPerson(name))

  /** From the university's register. */
  const courseOf = (owner: Person, name: string, rest: Partial<Course> = {}) =>
    addCourse(world, name, owner, { universityId: world.university.id, ...rest })
  const classroomOf = (
    course: Course,
    name: string,
    inviteCode: string,
    members: [Person[], Roles][],
    rest: Partial<Classroom> = {},
  ): Classroom => {
    // Flattens the lists into pairs of person id and role. In the map a person listed twice keeps
    // the later role. The order of the lists survives too, and `addLesson` relies on it to have
    // the teacher among those present.
    const roles = members.flatMap(([people, role]) => people.map(({ id }) => [id, role] as const))
    const classroom = addClassroom(world, course, name, new Map(roles), { inviteCode, ...rest })
    // Only now, since the teams are drawn from the classroom's members.
    classroom.groups = groupsOf(world, classroom)
    return classroom
  }

  // Takes chapter names as keys and section names in one string, separated by spaces, so a section
  // name cannot contain a space. A chapter draws its id before its sections do.
  const chapters = (outline: Record<string, string>): Chapter[] =>
    Object.entries(outline).map(([name, sections]) => ({
      id: world.newId(),
      name,
      section_leaf_list: sections.split(' ').map(section => ({ id: world.newId(), name: section })),
    }))

  // Classes of 45, 24 and 20 that overlap on purpose of the slices: positions 40 to 44 are in the
  // first two, 60 to 63 in the last two. So some students belong to several classrooms even within
  // one course.
  const [first, second, third] = [students.slice(0, 45), students.slice(40, 64), students.slice(60)]
  const teacher = Roles.TEACHER
  const helper = Roles.COLLABORATOR
  const student = Roles.STUDENT

  const calculus = courseOf(lin, '高等数学', {
    chapters: chapters({
      函数与极限: '映射与函数 数列的极限 函数的极限 无穷小与无穷大 极限运算法则 两个重要极限 函数的连续性',
      导数与微分: '导数概念 求导法则 高阶导数 隐函数的导数 函数的微分',
      微分中值定理: '罗尔定理与拉格朗日中值定理 洛必达法则 泰勒公式 曲线的凹凸性 函数图形的描绘',
      不定积分: '原函数与不定积分 换元积分法 分部积分法 有理函数的积分',
      定积分: '定积分的概念 微积分基本公式 反常积分',
      微分方程: '可分离变量的方程 齐次方程 一阶线性方程',
    }),
  })
  const class1 = classroomOf(calculus, '2024级1班', 'GSMA01', [
    [[lin], teacher],
    [[chen], helper],
    [first, student],
  ])
  const class2 = classroomOf(calculus, '2024级2班', 'GSMA02', [
    [[lin], teacher],
    [second, student],
  ])
  const algebra = courseOf(lin, '线性代数')
  classroomOf(algebra, '数据科学班', 'XXDS01', [
    [[lin], teacher],
    [students.slice(20, 70), student],
  ])

  // All eighty students, with a permission that is used up: 0 more lessons.
  classroomOf(
    algebra,
    '全校公开课',
    'XXGK01',
    [
      [[lin], teacher],
      [students, student],
    ],
    { limit: 3000, permittedLessons: 0 },
  )

  const physics = courseOf(chen, '大学物理')
  const lab = classroomOf(physics, '物理实验班', 'DXWL01', [
    [[chen], teacher],
    [[lin], helper],
    [first, student],
  ])
  const evening = classroomOf(physics, '夜校班', 'DXWL02', [
    [[chen], teacher],
    [second, student],
  ])
  // The clone shares four students with the evening class, positions 60 to 63 of the list.
  const copy = classroomOf(
    physics,
    '夜校班（克隆）',
    'DXWL03',
    [
      [[chen], teacher],
      [third, student],
    ],
    { clone: true },
  )

  const writing = courseOf(emma, 'Academic English Writing')
  // Two teachers sit here as students, so the same account has different roles in different
  // classrooms. They also count when teams are made.
  const groupA = classroomOf(writing, 'Autumn term, group A', 'AEWA01', [
    [[emma], teacher],
    [[lin, chen], student],
    [third, student],
  ])
  // Classrooms that refuse newcomers, each for its own reason.
  const seminar = classroomOf(writing, 'Staff seminar', 'AEWB01', [[[emma], teacher]], { joining: 'school' })
  // The six students match the limit of 6. Change both numbers together, or the class is no longer
  // full.
  const full = classroomOf(
    writing,
    'Tutorial',
    'AEWC01',
    [
      [[emma], teacher],
      [third.slice(0, 6), student],
    ],
    {
      limit: 6,
    },
  )
  const closed = classroomOf(
    writing,
    'Exam preparation',
    'AEWD01',
    [
      [[emma], teacher],
      [third, student],
    ],
    {
      joining: 'nobody',
    },
  )

  // What 林晓燕 has taught over the years: lists long enough to be searched.
  const statistics = courseOf(lin, '概率论与数理统计')
  // Codes run from GLTJ01 to GLTJ14; the padding keeps them all at six characters.
  for (let n = 1; n <= 14; n++) {
    classroomOf(statistics, `计算机${n}班`, `GLTJ${String(n).padStart(2, '0')}`, [[[lin], teacher]])
  }
  // Calls `addCourse` directly, so unlike the courses from `courseOf` it is given no university
  // id.
  const club = addCourse(world, '数学建模社团', lin)
  classroomOf(club, '周末班', 'SXJM01', [[[lin], teacher]])
  const others = ['离散数学', '数值分析', '复变函数与积分变换', 'Calculus (taught in English)']
  const archived = ['高等数学（2023年）', '高等数学（2022年）', '线性代数（2023年）']
  // One index runs over both lists, so the codes go from LXYK01 to LXYK07 without a repeat. The
  // written zero fits nine courses at most.
  for (const [n, name] of [...others, ...archived].entries()) {
    const course = courseOf(lin, name, { archived: archived.includes(name) })
    classroomOf(course, '1班', `LXYK0${n + 1}`, [[[lin], teacher]])
  }
  // A course without a classroom.
  courseOf(lin, '数学实验')

  const addLesson = (
    classroom: Classroom,
    title: string,
    opener: Person,
    inviteCode: string,
    rest: Partial<Lesson> = {},
  ): void => {
    const id = String(world.newId())
    // At most 24 members count as present, in member order: in a class with a teacher, a helper
    // and 45 students that is both of them and the first 22 students. They check in two seconds
    // apart, the 24th 46 seconds after the first.
    const here = [...classroom.members.keys()].slice(0, 24)
    world.lessons.set(id, {
      id,
      title,
      classroomId: classroom.id,
      cloneClassroomIds: [],
      openedBy: opener.id,
      startedAt: now - 12 * minute,
      inviteCode,
      version: 5,
      dynamicCode: false,
      passingCodes: new Map(),
      informal: false,
      checkins: new Map(here.map((person, n) => [person, now - 12 * minute + n * 2000])),
      announcedBy: opener.identityId,
      danmu: false,
      meeting: new Set(),
      ...rest,
    })
  }
  addLesson(lab, '第七讲 动量守恒', chen, 'WL7A2')
  addLesson(groupA, 'Week 6: Building an argument', emma, 'EW6B3')
  // Stored once, under the evening class. The clone is only named by its id and gets no lesson
  // record of its own.
  addLesson(evening, '第三讲 热力学', chen, 'WL3C4', {
    cloneClassroomIds: [copy.id],
    startedAt: now - 40 * minute,
  })
  addLesson(full, 'Tutorial: essay outlines', emma, 'EWT55')
  addLesson(closed, 'Mock exam', emma, 'EWM66')
  addLesson(seminar, 'Reading research papers', emma, 'EWS88')
  // The only lesson with an `endedAt`: it ran for 90 minutes, two weeks ago.
  addLesson(class1, '第一讲 极限', lin, 'GS1D5', {
    startedAt: now - 2 * week,
    endedAt: now - 2 * week + 90 * minute,
  })
  // This lesson and the next carry version 4.3 instead of the default 5, for the cases of older
  // clients. The opener here is the classroom's helper, not its teacher.
  addLesson(class1, '习题课', chen, 'GSX44', { version: 4.3, startedAt: now - 3 * 60 * minute })
  addLesson(groupA, 'Reading circle', emma, 'EWR77', { version: 4.3, startedAt: now - 2 * 60 * minute })

  const addReservation = (
    classroom: Classroom,
    title: string,
    creator: Person,
    startsAt: number,
    rest: Partial<Reservation> = {},
  ): void => {
    // The id also makes the code, so codes are as unique as ids. The defaults describe a single
    // lesson; a series overrides `series` and `count`.
    const id = world.newId()
    world.reservations.set(id, {
      id,
      classroomId: classroom.id,
      title,
      creatorId: creator.id,
      code: `LM${id}`,
      startsAt,
      series: false,
      cycle: 0,
      endsBy: 'count',
      lastDay: 0,
      count: 1,
      done: new Set(),
      cancelled: false,
      ...rest,
    })
  }
  addReservation(class1, '第八讲 不定积分', lin, now + 3 * minute)
  addReservation(lab, '第八讲 角动量', chen, now + 20 * minute)
  addReservation(class2, '第八讲 不定积分', lin, now + 31 * minute, {
    meeting: {
      bindId: `M${world.newId()}`,
      code: '482915073',
      joinUrl: `https://${host}/meeting/482915073`,
      hostName: lin.name,
    },
  })
  // Ten o'clock in the time zone of the process, as a number of milliseconds. If now is Monday
  // 15:00, this is Tuesday 10:00, and the series below began on the Tuesday before, so it is
  // already under way.
  const tomorrowAtTen = new Date(now + 24 * 60 * minute).setHours(10, 0, 0, 0)
  addReservation(class1, '每周答疑', lin, tomorrowAtTen - week, { series: true, count: 12 })
  addReservation(groupA, 'Week 7: Sources and citations', emma, tomorrowAtTen + 4 * 60 * minute)

  const page = `https://${host}/web/?page=`
  const messages = [
    ['新学期功能上线', '课堂词云与分组作答已全面开放，欢迎体验。', 'news-1'],
    ['系统维护通知', '本周六 02:00 至 04:00 进行例行维护，期间无法开课。', 'news-2'],
    ['Office hours for teachers', 'Ask our team anything, every Wednesday at 3 pm.', 'news-3'],
  ] as const
  for (const [title, content, link] of messages) {
    const id = world.newId()
    world.systemMessages.push({
      id,
      title,
      content,
      link: page + link,
      exposures: new Set(),
      hits: new Set(),
    })
  }

  // Both agents hold this same set, so a change through one shows in the other.
  const users = new Set([lin.id, chen.id, emma.id])
  // `as const` keeps each row a tuple. Without it `name` and `category` would both be typed as
  // string or number.
  for (const [name, category, desc] of [
    ['备课助手', 2, '根据课件出题、写教案'],
    ['授课助手', 3, '听课堂、答提问、写小结'],
  ] as const) {
    world.agents.push({ id: world.newId(), name, category, level: 1, desc, users })
  }
  return world
}

/** The students of a class in teams of five. */
function groupsOf(world: World, classroom: Classroom): Group[] {
  // Person ids, not identity ids. Teachers and helpers are left out.
  const ids = [...classroom.members].filter(([, role]) => role === Roles.STUDENT).map(([id]) => id)
  // A class without students has no grouping at all, rather than one without teams.
  if (ids.length === 0) return []
  // Rounded up, so the last team may be smaller: 45 students make nine full teams, 24 make four of
  // five and one of four.
  const teams = Array.from({ length: Math.ceil(ids.length / 5) }, (_none, n) => ({
    id: world.newId(),
    name: `第${n + 1}组`,
    members: ids.slice(n * 5, n * 5 + 5),
  }))
  return [{ id: world.newId(), name: '课堂讨论', teams }]
}
