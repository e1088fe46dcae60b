// Operations that other modules call and no module offers yet: under their real names and
// signatures, answering "nothing there". The module that brings one deletes it here.

namespace vask {

}
