export const menu = {
  share: '共享',
  addBookmark: '添加到书签',
  removeBookmark: '移除书签',
  downloads: '下载',
  extensions: '扩展',
  newTab: '新建标签页',
  account: '我的',
  settings: '设置',
  bookmarks: '书签',
  allTabs: '所有标签页',
}
