// It asks once.
document.querySelector('input').oninput = () => {
  onbeforeunload = (event) => {
    event.preventDefault()
    onbeforeunload = null
  }
}
