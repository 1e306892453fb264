/*
 * Holds the entries of the credits as plain data, one list for each language. Both lists contain
 * the same five ids in the same order and share the imported pictures, so only the texts differ.
 */
import teacher1001 from './pictures/teacher-1001.svg'
import teacher1002 from './pictures/teacher-1002.svg'
import teacher1003 from './pictures/teacher-1003.svg'
import teacher1004 from './pictures/teacher-1004.svg'
import teacher1005 from './pictures/teacher-1005.svg'

/**
 * Nothing but the `id` links the two versions of an entry, so an addition or removal has to be
 * made in both lists.
 */
interface AcknowledgedTeacher {
  /**
   * Matches the number in the picture's file name.
   */
  id: number
  name: string
  avatar: string
  /**
   * The Chinese entries also give the department, which the English ones leave out.
   */
  school: string
}

/** The teachers listed in the credits, in order. */
export const acknowledgedTeachers: Record<'zh_CN' | 'en', AcknowledgedTeacher[]> = {
  zh_CN: [
    { id: 1001, name: '沈若川', avatar: teacher1001, school: '云岭大学计算机学院' },
    { id: 1002, name: '顾明漪', avatar: teacher1002, school: '澄江理工大学物理系' },
    { id: 1003, name: '陆怀瑾', avatar: teacher1003, school: '望川师范大学教育系' },
    { id: 1004, name: '苏晚晴', avatar: teacher1004, school: '青崖大学外语系' },
    { id: 1005, name: '程一苇', avatar: teacher1005, school: '临渚医科大学病理系' },
  ],
  en: [
    { id: 1001, name: 'Shen Ruochuan', avatar: teacher1001, school: 'Yunling University' },
    { id: 1002, name: 'Gu Mingyi', avatar: teacher1002, school: 'Chengjiang Tech' },
    { id: 1003, name: 'Lu Huaijin', avatar: teacher1003, school: 'Wangchuan Normal' },
    { id: 1004, name: 'Su Wanqing', avatar: teacher1004, school: 'Qingya University' },
    { id: 1005, name: 'Cheng Yiwei', avatar: teacher1005, school: 'Linzhu University' },
  ],
}
